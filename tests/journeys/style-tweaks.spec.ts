import { expect, type Page, test } from '@playwright/test';
import { wholeCountry } from './known-map';
import { chooseBasemap, openApp } from './steps';

test.use({ viewport: { width: 390, height: 844 }, storageState: wholeCountry });

/** The tweaks' layers that show something. */
const drawn = (page: Page): Promise<string[]> =>
  page.evaluate(
    '[...new Set(_quarlMap.queryRenderedFeatures().map(({ layer }) => layer.id))].filter((id) => id.startsWith("ql-"))',
  );

test('tweaks are on the first map and on pictures too, and one that is turned off stays off', async ({ page }) => {
  await openApp(page);
  await expect.poll(() => drawn(page)).toEqual(expect.arrayContaining(['ql-border-country', 'ql-water-ocean']));
  await chooseBasemap(page, 'OpenTopoMap', 'topo');
  await expect.poll(() => drawn(page)).toEqual(expect.arrayContaining(['ql-border-country', 'ql-water-ocean']));

  const borders = page.getByRole('switch', { name: 'Country & state borders' });
  await borders.click();
  await expect.poll(() => drawn(page)).not.toContain('ql-border-country');
  await openApp(page); // right after the change
  await expect.poll(() => drawn(page)).toContain('ql-water-ocean');
  expect(await drawn(page)).not.toContain('ql-border-country');

  await page.locator('#btnLayers').click();
  await expect(borders).toHaveAttribute('aria-checked', 'false');
  await page.getByRole('button', { name: 'Legend' }).click();
  await expect(page.getByRole('heading', { name: 'Highlight water & lakes On' })).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.locator('#mapLegendSheet')).toBeHidden();
  await expect(borders).toBeVisible();
});
