/** Tells the height of the ground at any point, from elevation tiles of one zoom. */
import { bilinearSample, mercatorPixel } from './heights';
import { LruCache } from './lru-cache';

const highestZoom = 22;

type Tile = ArrayLike<number> | null;

export type TerrainEngineOptions = {
  /** The heights of a tile in metres, row by row from the north-west corner; null when there is no such tile. */
  getTile(zoom: number, x: number, y: number): Promise<Tile>;
  /** Pixels along one side of a tile. */
  tileSize?: number;
  minZoom?: number;
  maxZoom?: number;
  cacheTiles?: number;
};

export type TerrainEngine = ReturnType<typeof createTerrainEngine>;

export function terrainEngineZoom({ minZoom, maxZoom }: { minZoom: number; maxZoom: number }): number {
  const lowest = Number.isFinite(minZoom) ? Math.max(0, Math.floor(minZoom)) : 0;
  return Math.max(lowest, Number.isFinite(maxZoom) ? Math.min(highestZoom, Math.floor(maxZoom)) : lowest);
}

export function createTerrainEngine(options: TerrainEngineOptions) {
  const { getTile, tileSize = 512, minZoom = 0, maxZoom = 12, cacheTiles = 8 } = options;
  if (typeof getTile !== 'function') throw new TypeError('createTerrainEngine needs a getTile(z,x,y)');
  const zoom = terrainEngineZoom({ minZoom, maxZoom });
  /** Also remembers which tiles can't be had. */
  const tiles = new LruCache<Tile>(cacheTiles);
  const loading = new Map<string, Promise<Tile>>();
  const counters = { hits: 0, misses: 0, tileLoads: 0, tileFailures: 0, samples: 0, resolved: 0 };

  async function requestTile(x: number, y: number): Promise<Tile> {
    const key = `${zoom}/${x}/${y}`;
    const known = tiles.get(key);
    if (known !== undefined) {
      counters.hits++;
      return known;
    }
    const underWay = loading.get(key);
    if (underWay) return underWay;
    counters.misses++;
    const load = loadTile(x, y).then((tile) => {
      tiles.set(key, tile);
      loading.delete(key);
      return tile;
    });
    loading.set(key, load);
    return load;
  }

  async function loadTile(x: number, y: number): Promise<Tile> {
    await null; // never inside the request
    const tile = await getTile(zoom, x, y).catch(() => null); // counted below
    const isWhole = tile !== null && tile.length >= tileSize * tileSize;
    counters[isWhole ? 'tileLoads' : 'tileFailures']++;
    return isWhole ? tile : null;
  }

  /** Columns go on round the world; rows end at its edges. */
  async function readPixel(column: number, row: number, world: number): Promise<number | null> {
    if (row < 0 || row >= world) return null;
    const px = ((column % world) + world) % world;
    const tile = await requestTile(Math.floor(px / tileSize), Math.floor(row / tileSize));
    const height = tile?.[(row % tileSize) * tileSize + (px % tileSize)] ?? Number.NaN;
    return Number.isFinite(height) ? height : null;
  }

  async function sample(lat: number, lon: number): Promise<number | null> {
    counters.samples++;
    const place = mercatorPixel(lat, lon, zoom, tileSize);
    if (!place) return null;
    // A height belongs to the middle of its pixel.
    const [x, y] = [place.fx - 0.5, place.fy - 0.5];
    const [x0, y0] = [Math.floor(x), Math.floor(y)];
    const corners = await Promise.all([
      readPixel(x0, y0, place.world),
      readPixel(x0 + 1, y0, place.world),
      readPixel(x0, y0 + 1, place.world),
      readPixel(x0 + 1, y0 + 1, place.world),
    ]);
    const height = bilinearSample(...corners, x - x0, y - y0);
    if (height !== null) counters.resolved++;
    return height;
  }

  /** One after another, so that neighbours find their tile in the cache. An abort gives what there is by then. */
  async function sampleMany(
    points: readonly (readonly [lat: number, lon: number] | null | undefined)[],
    { signal }: { signal?: AbortSignal } = {},
  ): Promise<(number | null)[]> {
    const heights: (number | null)[] = Array(points.length).fill(null);
    for (const [index, point] of points.entries()) {
      if (signal?.aborted) break;
      if (point) heights[index] = await sample(...point);
    }
    return heights;
  }

  return {
    zoom,
    tileSize,
    sample,
    sampleMany,
    stats: () => ({ ...counters, cachedTiles: tiles.size }),
    clear: () => tiles.clear(),
  };
}
