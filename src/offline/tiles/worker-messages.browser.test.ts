import { expect, test, vi } from 'vitest';
import type { MessageToPage } from '../../core/tile-caches';
import { answerDialog } from '../../testing/dialogs';
import { clearTileCache } from './cache-settings';
import { clearTileUseIndex, readTileUse, recordSavedTile, recordTileUse } from './tile-use-index';
import { quarlTileStats, takeWorkerMessage } from './worker-messages';

test('the tiles that the worker stored are in the account until it clears its caches', async () => {
  const [one, other] = ['https://tiles.test/1/0/0', 'https://tiles.test/1/0/1'];
  const items = [{ url: one, bytes: 700 }, { bytes: 5 }] as { url: string; bytes: number }[];
  await takeWorkerMessage({ type: 'TILE_CACHE_PUT_BATCH', items });
  await takeWorkerMessage({ type: 'TILE_CACHE_PUT', url: other, bytes: 900 });
  const sizes = async () => (await readTileUse()).map(([url, { bytes }]) => [url, bytes]).sort();
  expect(await sizes()).toEqual([
    [one, 700],
    [other, 900],
  ]);
  await takeWorkerMessage({ type: 'TILE_CACHE_CLEARED' });
  expect(await sizes()).toEqual([]);
  expect(takeWorkerMessage(null)).toBeUndefined();
});

test.each([
  ['seen', recordTileUse, false],
  ['saved for offline use', recordSavedTile, true],
])('before the tiles go, the question names those that were saved: %s', async (_, record, isNamed) => {
  await clearTileUseIndex();
  record('https://tiles.test/1/0/0');
  vi.useFakeTimers({ toFake: ['setTimeout'] }); // the list is read in time, however slow the machine is
  const clearing = clearTileCache();
  vi.useRealTimers();
  expect((await answerDialog('cancel')).includes('saved for offline use')).toBe(isNamed);
  await clearing;
});

const answerWith = (...answers: Partial<MessageToPage>[]) => ({
  postMessage(_question: unknown, [port]: MessagePort[]) {
    for (const answer of answers) port.postMessage(answer);
  },
});
const stats = { servedFromCache: 3 } as never;

test.each([
  ['no worker', null, null],
  ['the counters, after another message', answerWith({ type: 'CLEAR_DONE' }, { type: 'TILE_STATS', stats }), stats],
  ['no answer in time', answerWith(), null],
  ['a worker that is gone', { postMessage: () => expect.fail() }, null],
])('%s', async (_, worker, expected) => {
  vi.spyOn(navigator.serviceWorker, 'controller', 'get').mockReturnValue(worker as never);
  expect(await quarlTileStats(200)).toEqual(expected);
});
