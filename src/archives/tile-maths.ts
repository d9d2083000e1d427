/** Where the tiles of the Web Mercator grid lie: columns are counted from the west, rows from the north. */
import { zxyToTileId } from 'pmtiles';
import type { ArchiveBounds } from './archive-record';

export type TileAddress = { z: number; x: number; y: number };
export type TilePlanEntry = TileAddress & { url: string };

/** Tile columns and rows at one zoom, both ends included. */
export type TileRect = { x0: number; x1: number; y0: number; y1: number };

/** Both ends included. */
export type TileArea = ArchiveBounds & { minZoom: number; maxZoom: number };

// Beyond the edges of the grid, these two go on counting: the caller keeps within it.

export const lonToTileX = (lon: number, z: number): number => Math.floor(((lon + 180) / 360) * 2 ** z);

export function latToTileY(lat: number, z: number): number {
  const sine = Math.sin((lat * Math.PI) / 180);
  return Math.floor((0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * 2 ** z);
}

export const clampToGrid = (index: number, z: number): number => Math.min(2 ** z - 1, Math.max(0, index));

export function tilesInBounds(bounds: ArchiveBounds, z: number): TileRect {
  const column = (lon: number) => clampToGrid(lonToTileX(lon, z), z);
  const row = (lat: number) => clampToGrid(latToTileY(lat, z), z);
  return {
    x0: column(bounds.minLon),
    x1: column(bounds.maxLon),
    y0: row(bounds.maxLat),
    y1: row(bounds.minLat),
  };
}

const worldHalf = 20037508.342789244; // m, half the width of the Web Mercator square

/**
 * The box of a tile in Web Mercator metres, worked out as the renderer does: its numbers are in the addresses of tiles,
 * and a saved tile is found by its address alone.
 */
export function tileBounds3857(z: number, x: number, y: number) {
  const span = (2 * worldHalf) / 2 ** z;
  const row = 2 ** z - y - 1; // from the south
  return {
    minX: x * span - worldHalf,
    minY: row * span - worldHalf,
    maxX: (x + 1) * span - worldHalf,
    maxY: (row + 1) * span - worldHalf,
  };
}

const maxGridZoom = 26;

export const isInGrid = ({ z, x, y }: TileAddress): boolean =>
  z >= 0 && z <= maxGridZoom && x >= 0 && y >= 0 && x < 2 ** z && y < 2 ** z;

/** The number of a tile in a PMTiles archive: zoom by zoom, each along a Hilbert curve, so that neighbours are near. */
export function hilbertTileId(z: number, x: number, y: number): number {
  if (z > maxGridZoom) throw new Error('zoom > 26');
  const size = 2 ** z;
  if (!(x >= 0 && y >= 0 && x < size && y < size)) throw new Error(`xy out of range z=${z} x=${x} y=${y}`);
  return zxyToTileId(z, x, y);
}

/** Every tile of the area with its address, by zoom, then column, then row. */
export function planTiles({ urlTemplate, ...area }: TileArea & { urlTemplate: string }): TilePlanEntry[] {
  const plan: TilePlanEntry[] = [];
  if (area.minLon > area.maxLon) return plan;
  for (let z = area.minZoom; z <= area.maxZoom; z++) {
    const { x0, x1, y0, y1 } = tilesInBounds(area, z);
    for (let x = x0; x <= x1; x++) {
      for (let y = y0; y <= y1; y++) plan.push({ z, x, y, url: fillTileUrl(urlTemplate, { z, x, y }) });
    }
  }
  return plan;
}

/** The address that the map itself asks for. */
export const fillTileUrl = (template: string, { z, x, y }: TileAddress): string =>
  template
    .replace('{z}', String(z))
    .replace('{x}', String(x))
    .replace('{y}', String(y))
    .replace('{-y}', String(2 ** z - 1 - y))
    .replace('{s}', 'abc'[(x + y) % 3])
    .replace('{r}', '')
    .replace('{bbox-epsg-3857}', () => {
      const { minX, minY, maxX, maxY } = tileBounds3857(z, x, y);
      return [minX, minY, maxX, maxY].join(',');
    });

/**
 * For estimates, without making the plan. An area that reaches beyond the grid can count one column or row more than the
 * plan has.
 */
export function countTiles({ minLat, minLon, maxLat, maxLon, minZoom, maxZoom }: TileArea): number {
  let count = 0;
  for (let z = minZoom; z <= maxZoom; z++) {
    const columns = lonToTileX(maxLon, z) - lonToTileX(minLon, z) + 1;
    const rows = latToTileY(minLat, z) - latToTileY(maxLat, z) + 1;
    const clamp = (number: number) => Math.min(2 ** z, Math.max(1, number));
    count += clamp(columns) * clamp(rows);
  }
  return count;
}
