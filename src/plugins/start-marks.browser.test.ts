import { expect, test } from 'vitest';
import { partingStore } from '../core/storage/key-value-store';
import { eventually } from '../testing/eventually';
import { listFrozen, markStart, unmarkStart } from './start-marks';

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
