import { beforeEach, expect, test, vi } from 'vitest';
import { archiveStore, tileUseStore } from '../../archives/offline-stores';
import { READABLE_TILE_CACHE_NAME, TILE_CACHE_NAME } from '../../core/tile-caches';
import { makeArchiveRecord } from '../../testing/archives';
import { eventually } from '../../testing/eventually';
import {
  enforceBudget,
  getBudgetStats,
  makeRoomForItems,
  onEvicted,
  onPutError,
  responseBytes,
  tileCacheSize,
} from './tile-budget';
import { flushTileUse, recordSavedTile, recordTileUse } from './tile-use-index';

const urlOf = (index: number): string => `https://tiles.example/${index}`;
const estimate = vi.fn<() => Promise<StorageEstimate>>();

/** Tiles in the index, the first used the longest ago. */
const fillIndex = (count: number) =>
  tileUseStore.runStep((step) =>
    Promise.all(
      Array.from({ length: count }, (_, index) =>
        step.put(urlOf(index), index === 0 ? { bytes: 1 } : { bytes: 1, lastUsed: index }),
      ),
    ),
  );

async function storeTiles(cacheName: string, indexes: number[]): Promise<void> {
  const cache = await caches.open(cacheName);
  for (const index of indexes) await cache.put(urlOf(index), new Response('tile', { headers: { Vary: 'Origin' } }));
}

const storedTiles = async (): Promise<string[]> => {
  const found = await Promise.all(
    [TILE_CACHE_NAME, READABLE_TILE_CACHE_NAME].map(async (name) => (await caches.open(name)).keys()),
  );
  return found.flat().map(({ url }) => url);
};

beforeEach(async () => {
  await Promise.all([tileUseStore.clear(), archiveStore.clear()]);
  for (const name of await caches.keys()) await caches.delete(name);
  vi.spyOn(navigator.storage, 'estimate').mockImplementation(estimate);
  estimate.mockReset();
});

test('the least recently used tiles go, a thousand at a time, until there is room', async () => {
  await fillIndex(2200);
  await storeTiles(TILE_CACHE_NAME, [0, 1999, 2000]);
  await storeTiles(READABLE_TILE_CACHE_NAME, [1, 2199]);
  const listener = vi.fn();
  onEvicted(listener);
  estimate.mockResolvedValueOnce({ quota: 100, usage: 95 }).mockResolvedValueOnce({ quota: 100, usage: 86 });
  estimate.mockResolvedValueOnce({ quota: 100, usage: 85 });
  expect(await enforceBudget()).toMatchObject({ lastOutcome: 'freed', evicted: 2000, indexSize: 2200 });
  expect(await storedTiles()).toEqual([urlOf(2000), urlOf(2199)]);
  await eventually(async () => expect(await tileUseStore.length()).toBe(200));
  expect(listener.mock.calls).toEqual([[2000]]);
});

test('tiles that the index has lost are found in the caches', async () => {
  await storeTiles(READABLE_TILE_CACHE_NAME, [1, 2]);
  estimate.mockResolvedValue({ quota: 100, usage: 95 });
  expect(await enforceBudget({ force: true })).toMatchObject({ lastOutcome: 'freed', evicted: 2 });
  expect(await storedTiles()).toEqual([]);

  await storeTiles(TILE_CACHE_NAME, [1]);
  vi.spyOn(Cache.prototype, 'keys').mockRejectedValue(new Error('too much'));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await enforceBudget({ force: true })).toMatchObject({
    lastOutcome: 'index-exhausted',
    cacheEnumerable: false,
    lastError: 'Error enumerating a tile cache',
  });
});

test('tiles that the user saved stay, and go last of all when an item finds no room', async () => {
  await storeTiles(TILE_CACHE_NAME, [1, 2, 3, 4]);
  recordTileUse(urlOf(1), 1000);
  recordSavedTile(urlOf(1));
  await flushTileUse();
  for (const index of [1, 2, 3]) recordTileUse(urlOf(index), 1000); // also seen on the map
  estimate.mockResolvedValue({ quota: 100, usage: 100 });
  expect(await makeRoomForItems(2000)).toBe(true);
  expect(await storedTiles()).toEqual([urlOf(1)]);
  await enforceBudget({ force: true });
  expect(await storedTiles()).toEqual([urlOf(1)]);
  expect(await makeRoomForItems(2000)).toBe(true);
  expect(await storedTiles()).toEqual([]);
  expect(await makeRoomForItems(2000)).toBe(false);
});

test.each<[string, StorageEstimate, Parameters<typeof makeArchiveRecord>[0], string]>([
  ['maps in the browser’s storage leave less for tiles', { quota: 100, usage: 95 }, { size: 50 }, 'freed'],
  ['a large map is no reason to delete tiles', { quota: 100, usage: 91 }, { size: 60 }, 'under-budget'],
  ['maps kept by the shell take nothing', { quota: 100, usage: 80 }, { size: 500, storage: 'native' }, 'under-budget'],
  ['a browser without an estimate keeps everything', {}, {}, 'no-estimate'],
])('%s', async (_behaviour, usage, archive, outcome) => {
  await archiveStore.setItem('a1', makeArchiveRecord(archive));
  await fillIndex(1);
  estimate.mockResolvedValue(usage);
  expect((await enforceBudget()).lastOutcome).toBe(outcome);
});

test('passes start once a minute, and at once when a tile finds no room', async () => {
  estimate.mockResolvedValue({ quota: 100, usage: 10 });
  await enforceBudget();
  const { lastRunAt } = getBudgetStats();
  await fillIndex(1);
  expect(await enforceBudget()).toMatchObject({ lastOutcome: 'throttled', lastRunAt });
  onPutError(new Error('offline'));
  onPutError(new DOMException('full', 'QuotaExceededError'));
  onPutError(new Error('Quota reached'));
  await eventually(() => expect(getBudgetStats()).toMatchObject({ lastOutcome: 'freed', evicted: 1 }));
});

test('uses are written together: after two seconds, or when there are 400', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const write = vi.spyOn(tileUseStore, 'runStep');
  for (let index = 0; index < 399; index++) recordTileUse(urlOf(index), index);
  vi.advanceTimersByTime(1999);
  expect(write).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(write).toHaveBeenCalledTimes(1);
  for (let index = 0; index < 400; index++) recordTileUse(urlOf(index), -1);
  expect(write).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
  await eventually(async () => expect(await tileCacheSize()).toBe(400 * 15_360));
  expect(await tileUseStore.getItem(urlOf(7))).toEqual({ bytes: 15_360, lastUsed: expect.any(Number) });
});

test('when they can’t be written together, each is written alone', async () => {
  vi.spyOn(tileUseStore, 'runStep').mockRejectedValueOnce(new Error('aborted'));
  recordTileUse(urlOf(1), 5);
  recordTileUse(urlOf(2), 6);
  await flushTileUse();
  expect(await tileCacheSize()).toBe(11);
});

test('without an index the size is that of the stored tiles', async () => {
  await storeTiles(TILE_CACHE_NAME, [1]);
  await storeTiles(READABLE_TILE_CACHE_NAME, [1]);
  expect(await tileCacheSize()).toBe(8);
  expect(await responseBytes(new Response('tile', { headers: { 'Content-Length': '9' } }))).toBe(9);
  expect(await responseBytes({ type: 'opaque', headers: new Headers() } as Response)).toBe(7_550_976);
});
