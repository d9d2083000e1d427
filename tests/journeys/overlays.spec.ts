import { expect, type Page, test } from '@playwright/test';
import { openApp } from './steps';

test.use({ viewport: { width: 390, height: 844 } });

const listed = (page: Page) => page.locator('.active-layer-name');
const drawn = (page: Page) =>
  page.evaluate('_quarlMap.getLayersOrder().filter((id) => /^gl-(ov-|grid-lines)/.test(id)).join()');

test('overlays lie on the map as they are listed, and are there again after a reload', async ({ page }) => {
  await openApp(page);
  await page.locator('#btnLayers').click();
  for (const name of ['OpenSeaMap', 'Ski pistes', 'UTM / MGRS grid']) {
    await page.getByRole('switch', { name, exact: true }).click();
  }
  await expect(listed(page)).toHaveText(['UTM / MGRS grid', 'Ski pistes', 'OpenSeaMap']);

  await page.getByRole('button', { name: 'Add Base Layer' }).click();
  await page.getByRole('option', { name: 'OpenTopoMap' }).click();
  await page.getByRole('group', { name: 'OpenSeaMap' }).getByRole('button', { name: 'Move up' }).click();
  await expect(listed(page)).toHaveText(['UTM / MGRS grid', 'OpenSeaMap', 'Ski pistes']);
  await page.getByRole('group', { name: 'OpenSeaMap' }).getByRole('slider').fill('30');
  const order = 'gl-ov-snowPistes,gl-ov-openseamap,gl-ov-base:topo';
  await expect.poll(() => drawn(page)).toContain(order);

  await openApp(page); // right after the last change
  await expect.poll(() => drawn(page)).toContain(order);
  await page.locator('#btnLayers').click();
  await expect(listed(page)).toHaveText(['UTM / MGRS grid', 'OpenSeaMap', 'Ski pistes']);
  await expect(page.getByRole('group', { name: 'OpenSeaMap' })).toContainText('30%');
});
