/*
 * Checks when a download may start, when the user is asked and when it is refused, using made-up
 * storage readings. A check that opens a dialog stays pending until the dialog is answered, so
 * those tests keep its promise, answer, and then await it. The last test uses a real tile cache to
 * see what gets deleted.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TILE_CACHE_NAME } from '../../core/tile-caches';
import { answerDialog } from '../../testing/dialogs';
import { recordSavedTile, recordTileUse } from '../tiles/tile-use-index';
import { checkStorageBeforeDownload } from './storage-check';

const mb = 1024 ** 2;
let readings: { quota: number; usage: number }[];

beforeEach(() => {
  vi.spyOn(navigator.storage, 'estimate').mockImplementation(async () => {
    const [reading] = readings;
    // The last reading stays and is repeated, however often the code measures again.
    if (readings.length > 1) readings.shift();
    return reading;
  });
});
afterEach(() => document.getElementById('qDlgBackdrop')?.remove());

const free = (megabytes: number) => ({ quota: 2000 * mb, usage: (2000 - megabytes) * mb });

test('a download that leaves a tenth of the free storage starts without a question', async () => {
  // 1000 MB divided by 0.9 is 1111.1 MB, so 1112 is just enough, while 1100 in the next test is
  // not.
  readings = [free(1112)];
  expect(await checkStorageBeforeDownload(1000 * mb, 'This area')).toBe(true);
  vi.mocked(navigator.storage.estimate).mockRejectedValue(new Error('no'));
  expect(await checkStorageBeforeDownload(1e15, 'This area')).toBe(true);
});

test('with less room the user decides', async () => {
  readings = [free(1100)];
  const answer = checkStorageBeforeDownload(1000 * mb, 'This area');
  expect(await answerDialog('ok', 'Low on storage')).toContain(
    'This area needs about 1000.0 MB. This device has 1.07 GB of app storage left (900.0 MB of 1.95 GB used).',
  );
  expect(await answer).toBe(true);
});

test('what could never fit is refused', async () => {
  // The quota is 2000 MB in total, less than the 3000 asked for.
  readings = [free(1100)];
  const answer = checkStorageBeforeDownload(3000 * mb, 'This area');
  await answerDialog('ok', 'Even with nothing else stored it would not fit.');
  expect(await answer).toBe(false);
});

// With 600 MB free, 511.1 are missing. Deleting 600 MB of seen tiles covers that; 400 does not,
// and the 900 MB of saved tiles are not counted as a way out.
test.each([
  { seen: 600, behaviour: 'are deleted when that makes enough room', kept: ['saved'] },
  { seen: 400, behaviour: 'stay when that would not help', kept: ['saved', 'seen'] },
])('for a map, $seen MB of seen tiles $behaviour', async ({ seen, kept }) => {
  const cache = await caches.open(TILE_CACHE_NAME);
  const urlOf = (name: string) => `https://tiles.example/${name}`;
  for (const name of ['saved', 'seen']) await cache.put(urlOf(name), new Response('tile'));
  // The index is told these sizes; the cached bodies are a few bytes.
  recordTileUse(urlOf('seen'), seen * mb);
  recordTileUse(urlOf('saved'), 900 * mb);
  recordSavedTile(urlOf('saved'));
  const isSeenThere = async () => Boolean(await cache.match(urlOf('seen')));
  // Ties the free space to the cache: the seen tile's megabytes become free once it is gone.
  vi.mocked(navigator.storage.estimate).mockImplementation(async () => free((await isSeenThere()) ? 600 : 600 + seen));

  const answer = checkStorageBeforeDownload(1000 * mb, 'This area');
  if (seen === 400) await answerDialog('cancel', 'Low on storage');
  expect(await answer).toBe(seen === 600);
  expect((await cache.keys()).map(({ url }) => url)).toEqual(kept.map(urlOf));
});
