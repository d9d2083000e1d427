/*
 * Checks which plugins count as frozen, with marks written straight into the store and with faked
 * pages that hold a lock and listen on the channel. The store is emptied after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { partingStore } from '../core/storage/key-value-store';
import { eventually } from '../testing/eventually';
import { listFrozen, markStart, unmarkStart } from './start-marks';

afterEach(() => partingStore.clear());

test('a plugin is frozen when the page that was starting it has gone', async () => {
  await Promise.all(['a', 'b'].map(markStart));
  await partingStore.setItem('quarlith_plugin_start.c', 'a page that was killed');
  expect([...(await listFrozen())]).toEqual(['c']);
  // Listing only reads: the mark of the dead page is still there beside this page's two.
  expect(await partingStore.keys()).toHaveLength(3);
  unmarkStart('a');
  unmarkStart('c'); // it isn't this page's
  await eventually(async () =>
    expect(await partingStore.keys()).toEqual(['quarlith_plugin_start.b', 'quarlith_plugin_start.c']),
  );
  // Marking it again replaces the dead page's id with this page's own.
  await markStart('c');
  expect([...(await listFrozen())]).toEqual([]);
});

test('a page that is open but doesn’t answer is frozen, too', async () => {
  for (const name of ['open', 'stuck']) {
    void navigator.locks.request(`quarlith-plugins.${name}`, () => new Promise(() => {}));
    await partingStore.setItem(`quarlith_plugin_start.of-${name}`, name);
  }
  const asked: string[] = [];
  const others = new BroadcastChannel('quarlith-plugins');
  others.onmessage = ({ data }) => {
    asked.push(data);
    if (data === 'open') others.postMessage('open is here');
  };
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const frozen = listFrozen();
  // Both pages were asked; the answer of the open one has cleared its timer, so one is left.
  await eventually(() => expect([asked.length, vi.getTimerCount()]).toEqual([2, 1]));
  vi.advanceTimersByTime(10_000);
  expect([...(await frozen)]).toEqual(['of-stuck']);
});
