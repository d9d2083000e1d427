/*
 * Imports a map file through the browser's file chooser, has the app check it, makes it the
 * basemap and reloads. The import lands in the storage of the page's context, so the second start
 * has to find both the file and the choice there.
 */
import { expect, test } from '@playwright/test';
import { wholeCountry } from './known-map';

test.use({ storageState: wholeCountry });

test('a map file from the device becomes the basemap, and is there at the next start', async ({ page }) => {
  await page.goto('/');
  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Map Data' }).click();
  const panel = page.getByRole('dialog', { name: 'Map Data' });

  // The wait starts before the click that opens the chooser. Awaiting it here would block, as the
  // click would never come.
  const choosing = page.waitForEvent('filechooser');
  await panel.getByRole('button', { name: 'Import' }).click();
  await (await choosing).setFiles('public/data/world.pmtiles');
  await expect(panel.getByRole('article')).toContainText('z0–5 · mvt · vector');
  await panel.getByRole('button', { name: 'More options' }).click();
  await panel.getByRole('button', { name: 'Check' }).click();
  await expect(page.getByRole('dialog', { name: 'Saved map is readable' })).toContainText('✓ all there');
  await page.getByRole('button', { name: 'Close', exact: true }).click();

  await panel.getByRole('button', { name: 'Use', exact: true }).click();
  // An expression as text, because it is used again after the reload, behind a guard for a map
  // that doesn't exist yet.
  const isDrawn = '__quarlBaseKey().startsWith("archive:") && _quarlMap.queryRenderedFeatures().length > 0';
  await expect.poll(() => page.evaluate(isDrawn)).toBe(true);
  await expect
    .poll(() => page.evaluate('JSON.parse(localStorage.quarlith_settings_mirror).baseLayer'))
    .toMatch(/^archive:/);
  await page.reload();
  await expect.poll(() => page.evaluate(`globalThis._quarlMap?.loaded() && ${isDrawn}`)).toBe(true);
});
