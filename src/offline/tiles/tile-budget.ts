/**
 * Keeps the tile caches within the room that the saved maps leave: the least recently used tiles go first. Those that the
 * user saved go only when an item finds no room. The developer console has these operations as `quarlCacheBudget`.
 */
import { listArchives } from '../../archives/archive-list';
import { storageOf } from '../../archives/archive-record';
import { browserStorageEstimate } from '../../archives/storage-status';
import { createListeners } from '../../core/listeners';
import { moduleState } from '../../core/module-state';
import { OPAQUE_TILE_ESTIMATE, TILE_CACHE_NAME, TILE_CACHES } from '../../core/tile-caches';
import {
  clearTileUseIndex,
  flushTileUse,
  forgetTileUse,
  isSize,
  pendingTileUses,
  readTileUse,
  recordTileUse,
  type TileUse,
  type TileUseEntry,
} from './tile-use-index';

export type TileBudgetStats = {
  lastRunAt: number;
  lastOutcome: 'throttled' | 'no-estimate' | 'under-budget' | 'freed' | 'index-exhausted' | 'failed' | null;
  /** Addresses that the last pass deleted. */
  evicted: number;
  indexSize: number | null;
  /** Whether the browser could list a cache's content; it can't when there is too much. */
  cacheEnumerable: boolean | null;
  lastError: string | null;
};

// Parts of the budget: room is made from the first on, down to the second.
const threshold = 0.9;
const target = 0.85;

const passInterval = 60_000; // ms
const forcedPassDelay = 50;
const batchSize = 200;
const itemRoom = 20 * 1024 ** 2; // bytes

/** What browsers charge for a response that the page may not read, whatever its size. */
const opaqueCost = 7_550_976;

const state = moduleState(() => ({
  stats: {
    lastRunAt: 0,
    lastOutcome: null,
    evicted: 0,
    indexSize: null,
    cacheEnumerable: null,
    lastError: null,
  } as TileBudgetStats,
  pass: null as Promise<void> | null,
  lastUnforcedAt: Number.NEGATIVE_INFINITY,
  forcedPass: undefined as ReturnType<typeof setTimeout> | undefined,
}));
const listeners = createListeners<[evicted: number]>('tiles-evicted');

const sizeOf = ({ bytes }: Partial<TileUseEntry>): number => (isSize(bytes) ? bytes : OPAQUE_TILE_ESTIMATE);

const nameOf = (error: unknown): string => (error as Partial<Error> | null)?.name || 'Error';

const openTileCaches = (): Promise<Cache[]> => Promise.all(TILE_CACHES.map((name) => caches.open(name)));

// Making room

/** `force` makes some room in any case, and doesn't wait for a minute to pass since the last time. */
export async function enforceBudget({ force = false } = {}): Promise<TileBudgetStats> {
  const { stats } = state;
  if (state.pass || !globalThis.caches) return stats;
  const now = Date.now();
  if (!force && now - state.lastUnforcedAt < passInterval) {
    stats.lastOutcome = 'throttled';
    return stats;
  }
  if (!force) state.lastUnforcedAt = now;
  await runPass(() => makeRoom(force));
  return stats;
}

/** One at a time. */
async function runPass(evict: () => Promise<TileBudgetStats['lastOutcome']>): Promise<void> {
  while (state.pass) await state.pass;
  state.pass = runAlone(evict);
  await state.pass;
}

async function runAlone(evict: () => Promise<TileBudgetStats['lastOutcome']>): Promise<void> {
  const { stats } = state;
  Object.assign(stats, { lastRunAt: Date.now(), evicted: 0 });
  try {
    stats.lastOutcome = await evict();
  } catch (error) {
    console.error('[cache-budget] eviction pass failed', error);
    stats.lastOutcome = 'failed';
    stats.lastError = error instanceof Error ? `${nameOf(error)}: ${error.message}` : String(error);
  } finally {
    state.pass = null;
    if (stats.evicted > 0) listeners.tell(stats.evicted);
  }
}

/**
 * For whoever finds no room for what can't be loaded again, such as the user's items: deletes tiles of about so many
 * bytes, those that the user saved last of all. True when any went, and another attempt is worth it.
 */
export async function makeRoomForItems(bytes = itemRoom): Promise<boolean> {
  if (!globalThis.caches) return false;
  let hasFreed = false;
  const isEnough = (freed: number): boolean => {
    hasFreed = freed > 0;
    return freed >= bytes;
  };
  await runPass(() => evictUntil(isEnough, { evenSaved: true }));
  return hasFreed;
}

/**
 * For a new map: deletes seen tiles until `hasRoom`, but only when about `bytes` can be had that way. Tiles that the user
 * saved stay.
 */
export async function makeRoomForMap(bytes: number, hasRoom: () => Promise<boolean>): Promise<void> {
  if (!globalThis.caches) return;
  const seen = (await readTileUse()).filter(([, { isSaved }]) => !isSaved);
  if (seen.reduce((total, [, entry]) => total + sizeOf(entry), 0) < bytes) return;
  await runPass(() => evictUntil(async (freed) => freed >= bytes && (await hasRoom())));
}

async function makeRoom(force: boolean): Promise<TileBudgetStats['lastOutcome']> {
  await flushTileUse();
  const { quota, usage } = await browserStorageEstimate();
  if (!quota || usage === null) return 'no-estimate';
  const archives = await archiveBytesInQuota();
  const budget = Math.max(0, quota - archives);
  if (!force && Math.max(0, usage - archives) < threshold * budget) return 'under-budget';
  return evictUntil(async () => {
    const { usage: left } = await browserStorageEstimate();
    return left === null || left <= archives + target * budget;
  });
}

/** The Android shell keeps its archives outside the browser's storage. */
async function archiveBytesInQuota(): Promise<number> {
  try {
    const archives = (await listArchives()).filter((record) => storageOf(record) !== 'native');
    return archives.reduce((total, { size }) => total + (size || 0), 0);
  } catch {
    return 0; // The whole quota is then the budget, and its use counts whole as well.
  }
}

/** `hasRoom` gets the bytes that were freed so far. */
async function evictUntil(
  hasRoom: (freed: number) => boolean | Promise<boolean>,
  { evenSaved = false } = {},
): Promise<'freed' | 'index-exhausted'> {
  const tileCaches = await openTileCaches();
  let batches = 0;
  let freed = 0;
  const evict = async (tiles: TileUse[], batchesPerCheck = 5): Promise<boolean> => {
    for (let start = 0; start < tiles.length; start += batchSize) {
      const batch = tiles.slice(start, start + batchSize);
      freed += await deleteTiles(tileCaches, batch);
      state.stats.evicted += batch.length;
      if (++batches % batchesPerCheck === 0 && (await hasRoom(freed))) return true;
    }
    return false;
  };

  const index = await readTileUse();
  state.stats.indexSize = index.length;
  const saved = new Map(index.filter(([, { isSaved }]) => isSaved));
  if (await evict(index.filter(([url]) => !saved.has(url)))) return 'freed';
  let isComplete = true;
  for (const cache of tileCaches) {
    const keys = await listCacheKeys(cache, 'a tile cache');
    isComplete = keys !== null;
    if (!keys) break;
    const unknown = keys.filter(({ url }) => !saved.has(url)).map(({ url }): TileUse => [url, {}]);
    if (await evict(unknown)) return 'freed';
  }
  if (evenSaved && !(await hasRoom(freed)) && (await evict([...saved], 1))) return 'freed';
  return isComplete ? 'freed' : 'index-exhausted';
}

/** Gives the bytes that were freed. What can't be deleted now is met again by a later pass. */
async function deleteTiles(tileCaches: Cache[], tiles: TileUse[]): Promise<number> {
  forgetTileUse(tiles.map(([url]) => url)).catch(() => {});
  const sizes = tiles.map(async ([url, entry]) => {
    const deletions = tileCaches.map((cache) => cache.delete(url, { ignoreVary: true }).catch(() => false));
    return (await Promise.all(deletions)).some(Boolean) ? sizeOf(entry) : 0;
  });
  return (await Promise.all(sizes)).reduce((total, bytes) => total + bytes, 0);
}

/** The listener gets the number of deleted tiles after each pass that deleted any. */
export const onEvicted = listeners.add;

/** Whoever fails to store a tile passes the failure on: a full storage gets room soon. */
export function onPutError(error: unknown): void {
  const isFull = nameOf(error) === 'QuotaExceededError' || /quota/i.test(String((error as Error | null)?.message));
  if (!isFull || state.forcedPass !== undefined) return;
  state.forcedPass = setTimeout(() => {
    state.forcedPass = undefined;
    void enforceBudget({ force: true });
  }, forcedPassDelay);
}

// Measuring

/** Null when there is too much in the cache for the browser to list. */
async function listCacheKeys(cache: Cache, label: string): Promise<readonly Request[] | null> {
  try {
    const keys = await cache.keys();
    state.stats.cacheEnumerable = true;
    return keys;
  } catch (error) {
    Object.assign(state.stats, { cacheEnumerable: false, lastError: `${nameOf(error)} enumerating ${label}` });
    const reason = `${nameOf(error)}: ${(error as Partial<Error> | null)?.message}`;
    console.error(
      `[cache-budget] cache.keys() failed on ${label} (${reason}). The cache is past the size the Cache API can enumerate; falling back to the LRU index.`,
    );
    return null;
  }
}

/** In bytes. */
export async function tileCacheSize(): Promise<number> {
  const sizes = await readIndexedSizes();
  if (sizes.length > 0 || !globalThis.caches) return sizes.reduce((total, bytes) => total + bytes, 0);
  let total = 0;
  try {
    for (const name of TILE_CACHES) {
      const cache = await caches.open(name);
      const keys = await listCacheKeys(cache, name);
      if (!keys) return total;
      for (const key of keys) {
        const response = await cache.match(key, { ignoreVary: true });
        if (response) total += await responseBytes(response);
      }
    }
  } catch (error) {
    state.stats.lastError = `tile cache walk failed: ${nameOf(error)}`;
    console.warn('[cache-budget] tile cache walk failed', error);
  }
  return total;
}

async function readIndexedSizes(): Promise<number[]> {
  try {
    return (await readTileUse()).map(([, entry]) => sizeOf(entry));
  } catch (error) {
    state.stats.lastError = `LRU index unreadable: ${nameOf(error)}`;
    console.warn('[cache-budget] LRU index unreadable', error);
    return [];
  }
}

/** Null when the browser can't tell. */
export async function tileCacheEntryCount(): Promise<number | null> {
  if (!globalThis.caches) return 0;
  try {
    const keys = await listCacheKeys(await caches.open(TILE_CACHE_NAME), TILE_CACHE_NAME);
    return keys?.length ?? null;
  } catch {
    return null;
  }
}

export async function responseBytes(response: Response): Promise<number> {
  const length = Number(response.headers.get('content-length'));
  if (isSize(length)) return length;
  if (response.type === 'opaque') return opaqueCost;
  try {
    return (await response.clone().blob()).size || OPAQUE_TILE_ESTIMATE;
  } catch {
    return OPAQUE_TILE_ESTIMATE;
  }
}

/** Why a response isn't worth storing; empty when it is. */
export function opaqueRefusalReason(response: Response | null | undefined): string {
  if (response?.type !== 'opaque') return '';
  const megabytes = Math.round(opaqueCost / 1024 ** 2);
  return `opaque response costs ~${megabytes} MB of quota regardless of body size (Chromium pads opaque Cache Storage entries) — not cached. Add the host to CORS_TILE_HOSTS if it sends Access-Control-Allow-Origin.`;
}

export const getBudgetStats = () => ({ ...state.stats, pendingIndexWrites: pendingTileUses() });

export const quarlCacheBudget = {
  recordTileUse,
  flushTileUse,
  clearTileUseIndex,
  enforceBudget,
  onPutError,
  onEvicted,
  getBudgetStats,
  tileCacheSize,
  tileCacheEntryCount,
  responseBytes,
  opaqueRefusalReason,
};
