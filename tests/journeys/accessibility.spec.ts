import { createRequire } from 'node:module';
import { expect, type Page, test } from '@playwright/test';
import type { AxeResults } from 'axe-core';
import { openApp } from './steps';

test.use({
  viewport: { width: 390, height: 844 },
  bypassCSP: true, // the checker is a script in the page
  contextOptions: { reducedMotion: 'reduce' }, // a panel that fades in has poor contrast
});

async function listFaults(page: Page): Promise<string[]> {
  const { violations } = (await page.evaluate('axe.run()')) as AxeResults;
  return violations.flatMap(({ id, nodes }) => nodes.map(({ target }) => `${id}: ${target.join(' ')}`));
}

test('a checker of accessibility finds no fault on the map and its panels', async ({ page }) => {
  await openApp(page);
  await page.addScriptTag({ path: createRequire(import.meta.url).resolve('axe-core') });
  expect(await listFaults(page)).toEqual([]);
  for (const action of ['toggleDrawer', 'toggleAddMenu', 'openLayersPanel', 'openMapDataPanel', 'openSettings']) {
    await page.evaluate(`${action}()`);
    expect.soft(await listFaults(page), action).toEqual([]);
  }
  await page.evaluate("startAdd('marker')");
  expect.soft(await listFaults(page), 'editor').toEqual([]);

  await page.keyboard.press('Escape');
  await page.setViewportSize({ width: 1440, height: 900 });
  await expect(page.locator('#dskRail')).toBeVisible();
  for (const action of ['openGearPanel', 'openGearAddForm']) {
    await page.evaluate(`${action}()`);
    expect.soft(await listFaults(page), `${action} on the desktop`).toEqual([]);
  }
});
