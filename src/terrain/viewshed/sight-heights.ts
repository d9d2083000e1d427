/** The heights of the ground around an observer, from saved elevation and the public service. */
import type { TileAddress } from '../../archives/tile-maths';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { fetchElevationTile, type SavedElevation } from '../elevation/elevation-tiles';
import { decodeElevationTile, type HeightsTile, mercatorPixel } from '../elevation/heights';
import { LruCache } from '../elevation/lru-cache';
import type { SightGrid } from './sight-lines';

const highestZoom = 12;
const mostTiles = 49;

/** Only tiles that are there: one that couldn't be had may come with the network or another archive. */
const state = moduleState(() => ({ tiles: new LruCache<HeightsTile>(64) }));

export const forgetSightTiles = (): void => state.tiles.clear();

type Place = { tile: number; part: number };

/** Where the rows and columns of the grid lie among the tiles of a zoom. Columns go on round the world. */
function placeInTiles({ latitudes, longitudes }: SightGrid, zoom: number) {
  const place = (position: number): Place => ({ tile: Math.floor(position), part: position - Math.floor(position) });
  const count = 2 ** zoom;
  return {
    rows: latitudes.map((lat) => {
      const pixel = mercatorPixel(lat, 0, zoom, 1);
      return pixel && place(pixel.fy);
    }),
    columns: longitudes.map((lng) => place((((((lng + 180) / 360) * count) % count) + count) % count)),
  };
}

const distinct = (places: (Place | null)[]): number[] => [
  ...new Set(places.flatMap((place) => (place ? [place.tile] : []))),
];

/**
 * Row by row; NaN where nothing is known. Far in the north the tiles are small: there a lower zoom is as fine. Null when
 * there is no tile at all.
 */
export async function readSightHeights(
  grid: SightGrid,
  saved: SavedElevation | null,
  signal: AbortSignal,
): Promise<Float32Array | null> {
  let zoom = Math.min(highestZoom, saved?.record.maxZoom || highestZoom);
  let places = placeInTiles(grid, zoom);
  while (distinct(places.rows).length * distinct(places.columns).length > mostTiles) {
    zoom--;
    places = placeInTiles(grid, zoom);
  }
  const { rows, columns } = places;
  const tiles = new Map<string, HeightsTile>();
  await Promise.all(
    distinct(rows).flatMap((y) =>
      distinct(columns).map(async (x) => {
        const tile = await loadViewshedDemTile({ z: zoom, x, y }, saved, signal);
        if (tile) tiles.set(`${x}/${y}`, tile);
      }),
    ),
  );
  if (tiles.size === 0) return null;
  const heights = rows.flatMap((row) =>
    columns.map((column) => {
      const tile = row && tiles.get(`${column.tile}/${row.tile}`);
      if (!tile) return Number.NaN;
      const { size, data } = tile;
      return data[Math.floor(row.part * size) * size + Math.floor(column.part * size)];
    }),
  );
  return Float32Array.from(heights);
}

async function loadViewshedDemTile(
  address: TileAddress,
  saved: SavedElevation | null,
  signal: AbortSignal,
): Promise<HeightsTile | null> {
  const key = `${address.z}/${address.x}/${address.y}`;
  const known = state.tiles.get(key);
  if (known) return known;
  const decode = async (picture: ArrayBuffer | null = null) => picture && decodeElevationTile(picture);
  const tile =
    (await decode((await saved?.readTile(address, signal)) ?? null).catch(() => null)) ??
    (isOnline()
      ? await fetchElevationTile(address, signal)
          .then(decode)
          .catch(() => null)
      : null);
  if (tile) state.tiles.set(key, tile);
  return tile;
}
