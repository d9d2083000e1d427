import { afterEach, expect, test, vi } from 'vitest';
import { partingStore } from '../../core/storage/key-value-store';
import { eventually } from '../../testing/eventually';
import { openNoteFolder } from './call-notes';
import { listFrozen, markStart, noteCall, unmarkStart } from './freeze-marks';

afterEach(() => partingStore.clear());

test('a plugin is frozen when the page that was starting it has gone', async () => {
  await Promise.all(['a', 'b'].map(markStart));
  await partingStore.setItem('quarlith_plugin_start.c', 'a page that was killed');
  expect([...(await listFrozen())]).toEqual(['c']);
  expect(await partingStore.keys()).toHaveLength(3);
  unmarkStart('a');
  unmarkStart('c'); // it isn't this page's
  await eventually(async () =>
    expect(await partingStore.keys()).toEqual(['quarlith_plugin_start.b', 'quarlith_plugin_start.c']),
  );
  await markStart('c');
  expect([...(await listFrozen())]).toEqual([]);
});

test('a plugin that froze a page later is found by what that page’s worker has noted', async () => {
  const folder = await openNoteFolder();
  const list = async () => {
    const names: string[] = [];
    for await (const name of folder.keys()) names.push(name);
    return names;
  };
  const note = async (page: string, id: string) => {
    const stream = await (await folder.getFileHandle(page, { create: true })).createWritable();
    await stream.write(id.padEnd(64));
    await stream.close();
  };
  void navigator.locks.request('quarlith-plugins.open', () => new Promise(() => {}));
  await Promise.all([note('gone', 'acme.a'), note('closed', ''), note('open', '')]);
  noteCall('acme.b', true);
  noteCall('acme.b', false);
  await eventually(async () => expect(await list()).toHaveLength(4));
  expect([...(await listFrozen())]).toEqual(['acme.a']);
  expect(await list()).toHaveLength(2); // those of the pages that are open
  expect([...(await listFrozen())]).toEqual(['acme.a']); // until it starts again
  await markStart('acme.a');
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
  await eventually(() => expect([asked.length, vi.getTimerCount()]).toEqual([2, 1]));
  vi.advanceTimersByTime(10_000);
  expect([...(await frozen)]).toEqual(['of-stuck']);
});
