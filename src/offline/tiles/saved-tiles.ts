/** Plans and saves the tiles of map images for an area that the user wants offline. */
import type { ArchiveBounds } from '../../archives/archive-record';
import { planTiles } from '../../archives/tile-maths';
import { readInTime } from '../../core/cache-patience';
import { TILE_CACHE_NAME } from '../../core/tile-caches';
import { isWmsAddress, wmsTileUrl } from '../../map/renderer/wms-tiles';
import { forgetWarmTiles, saveTile } from './tile-store';
import { recordSavedTile } from './tile-use-index';

const cachePatience = 10_000; // ms

/** One layer of map images. */
export type OverlayDownloadSource = {
  name: string;
  /** The template of its tiles. */
  url: string;
  /** The highest zoom with tiles of its own. */
  maxZoom: number;
  /** How many zoom levels the tiles are deeper than the map's zoom. */
  shift: number;
};

/** The addresses of the tiles that the map needs at these zooms, each once. */
export function planSavedTiles(
  sources: OverlayDownloadSource[],
  bounds: ArchiveBounds,
  zoomsOf: (source: OverlayDownloadSource) => number[],
): string[] {
  const urls = new Set<string>();
  for (const source of sources) {
    for (const zoom of zoomsOf(source)) {
      const z = Math.min(zoom + source.shift, source.maxZoom);
      const plan = planTiles({ ...bounds, minZoom: z, maxZoom: z, urlTemplate: source.url });
      for (const { url } of plan) urls.add(isWmsAddress(url) ? wmsTileUrl(url) : url);
    }
  }
  return [...urls];
}

export const zoomsBetween = (first: number, last: number): number[] =>
  Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => first + index);

/** The overview of the view, and what the map needs one step closer and one step further away. */
export function viewZooms(zoom: number, maxZoom: number): number[] {
  const nearest = Math.max(10, zoom - 1);
  const last = Math.min(maxZoom, Math.max(nearest, zoom + 1));
  return [...zoomsBetween(1, Math.min(9, maxZoom)), ...zoomsBetween(Math.min(nearest, last), last)];
}

/** `saved` counts the tiles that weren't there before. */
export type SavedTiles = { total: number; saved: number; errors: number };

/**
 * The map asks for its tiles in CORS mode and can't use a copy that it may not read: such a tile counts as an error. What
 * fails is asked for once more at the end. Stops when `report` answers false.
 */
export async function saveTiles(
  urls: string[],
  groupSize: number,
  report: (done: number) => boolean,
): Promise<SavedTiles> {
  forgetWarmTiles(); // what is called saved has been seen in the cache now
  const cache = await caches.open(TILE_CACHE_NAME);
  const isAnswering = await readInTime(TILE_CACHE_NAME, () => cache.match('/').then(() => true), cachePatience);
  if (!isAnswering) return { total: urls.length, saved: 0, errors: urls.length };
  let saved = 0;
  const save = async (url: string): Promise<boolean> => {
    try {
      const outcome = await saveTile(cache, url);
      if (outcome === 'stored') saved++;
      if (outcome !== 'empty') recordSavedTile(url);
      return true;
    } catch {
      return false;
    }
  };
  /** Gives those that failed. */
  const saveAll = async (tiles: string[]): Promise<string[]> => {
    const failed: string[] = [];
    for (let start = 0; start < tiles.length; start += groupSize) {
      if (!report(urls.length - tiles.length + start)) break;
      const group = tiles.slice(start, start + groupSize);
      const results = await Promise.all(group.map(save));
      failed.push(...group.filter((_, index) => !results[index]));
    }
    return failed;
  };
  const failed = await saveAll(await saveAll(urls));
  report(urls.length);
  return { total: urls.length, saved, errors: failed.length };
}
