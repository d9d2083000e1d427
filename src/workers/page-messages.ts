/** Answers what the pages ask of the worker by message. */
import { errorText } from '../core/error-text';
import { DOWNLOAD_CACHE_PREFIX, type MessageToPage, type MessageToWorker, TILE_CACHES } from '../core/tile-caches';
import { markMapReady } from '../map/map-ready';
import { cacheTilesForArea } from './area-caching';
import { broadcast, estimateResponseBytes, setTileStorePause, tileStorePaused } from './stored-tiles';
import { countEmptyTiles, countInflight } from './tile-fetch';
import { tileStats } from './tile-stats';

async function getCacheSize(name: string): Promise<number> {
  const cache = await caches.open(name);
  let bytes = 0;
  for (const key of await cache.keys()) {
    const response = await cache.match(key, { ignoreVary: true });
    if (response) bytes += estimateResponseBytes(response);
  }
  return bytes;
}

async function getTileCacheSize(): Promise<number> {
  const names = await caches.keys();
  const counted = names.filter((name) => TILE_CACHES.includes(name) || name.startsWith(DOWNLOAD_CACHE_PREFIX));
  const sizes = await Promise.all(counted.map(getCacheSize));
  return sizes.reduce((sum, size) => sum + size, 0);
}

async function cacheTiles(message: Extract<MessageToWorker, { type: 'CACHE_TILES' }>): Promise<MessageToPage> {
  try {
    return { type: 'CACHE_TILES_DONE', count: await cacheTilesForArea(message) };
  } catch (error) {
    const text = errorText(error);
    return { type: 'CACHE_TILES_DONE', count: 0, error: text };
  }
}

/** Undefined for a message that isn't answered. */
export async function answerMessage(message: MessageToWorker | null): Promise<MessageToPage | undefined> {
  switch (message?.type) {
    case 'CACHE_TILES':
      return message.bounds && message.zoomLevels && message.tileUrl ? cacheTiles(message) : undefined;
    case 'MAP_READY':
      markMapReady();
      return;
    case 'CLEAR_TILE_CACHE':
      await Promise.all(TILE_CACHES.map((name) => caches.delete(name)));
      await broadcast({ type: 'TILE_CACHE_CLEARED' });
      return { type: 'CLEAR_DONE' };
    case 'TILE_STORE_PAUSE': {
      const depth = setTileStorePause(message.on, message.heartbeat);
      return { type: 'TILE_STORE_PAUSE_ACK', paused: tileStorePaused(), depth };
    }
    case 'GET_TILE_STATS': {
      const { startedAt } = tileStats;
      const now = { emptyTracked: countEmptyTiles(), inflight: countInflight(), uptimeMs: Date.now() - startedAt };
      return { type: 'TILE_STATS', stats: { ...tileStats, ...now } };
    }
    case 'GET_TILE_CACHE_SIZE':
      return { type: 'TILE_CACHE_SIZE', bytes: await getTileCacheSize() };
  }
}
