/*
 * Source nested a million brackets deep breaks the engine itself; in a browser this must stop just
 * the plugin, which can then start again.
 */
import { expect, test } from 'vitest';
import { logOf, startPlugin } from '../../testing/plugins';

test('the engine loads in a browser, and takes nested source without harm to the page', async () => {
  const plugin = await startPlugin('setTimeout(() => (0, eval)("(".repeat(1e6)));');
  expect(logOf(plugin)).toEqual(['INFO Started Test 1.0']);
  await expect.poll(() => plugin.error).toMatch(/^Stopped: the plugin engine failed/);
  expect(await plugin.start()).toBe(true);
});
