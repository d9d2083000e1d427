/** The heights of the ground around an observer, from saved elevation and the public service. */
import type { TileAddress } from '../../archives/tile-maths';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { coversTile, fetchElevationTile, isSeaWhereNone, type SavedElevation } from '../elevation/elevation-tiles';
import { decodeElevationTile, type HeightsTile, heightAmongTiles, mercatorPixel } from '../elevation/heights';
import { LruCache } from '../elevation/lru-cache';
import type { SightGrid } from './sight-lines';

const highestZoom = 12;
const mostTiles = 49;

/** Only tiles that are there: one that couldn't be had may come with the network or another archive. */
const state = moduleState(() => ({ tiles: new LruCache<HeightsTile>(64) }));

export const forgetSightTiles = (): void => state.tiles.clear();

/** The places of the grid's rows and columns among the tiles of a zoom, and the tiles that they need. */
function placeInTiles({ latitudes, longitudes }: SightGrid, zoom: number) {
  const rows = latitudes.map((lat) => mercatorPixel(lat, 0, zoom, 1)?.fy ?? null);
  const columns = longitudes.map((lng) => ((lng + 180) / 360) * 2 ** zoom);
  const columnTiles = new Set(columns.map((fx) => wrapColumn(Math.floor(fx), zoom)));
  const rowTiles = new Set(rows.flatMap((fy) => (fy === null ? [] : [Math.floor(fy)])));
  const tiles = [...rowTiles].flatMap((y) => [...columnTiles].map((x): TileAddress => ({ z: zoom, x, y })));
  return { zoom, rows, columns, tiles };
}

/** They go on round the world. */
const wrapColumn = (x: number, zoom: number): number => x & (2 ** zoom - 1);

/** Saved elevation decides the zoom where it serves. Far in the north the tiles are small: there a lower one is as fine. */
function choosePlaces(grid: SightGrid, saved: SavedElevation | null) {
  const places = placeInTiles(grid, Math.min(highestZoom, saved?.record.maxZoom || highestZoom));
  if (saved && !places.tiles.some((tile) => coversTile(saved, tile))) return choosePlaces(grid, null);
  let chosen = places;
  while (chosen.tiles.length > mostTiles) chosen = placeInTiles(grid, chosen.zoom - 1);
  return chosen;
}

/** Row by row; NaN where nothing is known. Null when there is no tile at all. */
export async function readSightHeights(
  grid: SightGrid,
  saved: SavedElevation | null,
  signal: AbortSignal,
): Promise<Float32Array | null> {
  const { zoom, rows, columns, tiles } = choosePlaces(grid, saved);
  const loaded = new Map<number, HeightsTile>();
  const numberOf = (x: number, y: number): number => y * 2 ** zoom + wrapColumn(x, zoom);
  await Promise.all(
    tiles.map(async (address) => {
      const tile = await loadViewshedDemTile(address, saved, signal);
      if (tile) loaded.set(numberOf(address.x, address.y), tile);
    }),
  );
  if (loaded.size === 0) return null;
  const tileAt = (x: number, y: number) => loaded.get(numberOf(x, y));
  return Float32Array.from(
    rows.flatMap((fy) => columns.map((fx) => (fy === null ? Number.NaN : heightAmongTiles(tileAt, { fx, fy })))),
  );
}

async function loadViewshedDemTile(
  address: TileAddress,
  saved: SavedElevation | null,
  signal: AbortSignal,
): Promise<HeightsTile | null> {
  const key = `${address.z}/${address.x}/${address.y}`;
  const known = state.tiles.get(key);
  if (known) return known;
  const tile = (await readSavedTile(address, saved, signal)) ?? (isOnline() ? await askService(address, signal) : null);
  if (tile) state.tiles.set(key, tile);
  return tile;
}

async function readSavedTile(address: TileAddress, saved: SavedElevation | null, signal: AbortSignal) {
  try {
    const picture = await saved?.readTile(address, signal);
    return picture ? await decodeElevationTile(picture) : null;
  } catch {
    return null; // the service may have it
  }
}

const sea: HeightsTile = { size: 256, data: new Float32Array(256 ** 2) };

async function askService(address: TileAddress, signal: AbortSignal) {
  try {
    const picture = await fetchElevationTile(address, signal);
    if (picture) return await decodeElevationTile(picture);
    return isSeaWhereNone() ? sea : null;
  } catch {
    return null; // the ground stays unknown, and the next viewshed asks again
  }
}
