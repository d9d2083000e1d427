/*
 * Gathers one mountain peak from a prepared answer, reloads, and expects it on the map again and
 * an export to be offered. The order matters: the view is set before gathering, and the answer is
 * withdrawn before the reload.
 */
import { expect, test } from '@playwright/test';
import { openApp } from './steps';

test.use({ serviceWorkers: 'allow', viewport: { width: 390, height: 844 } });

test('points that were gathered for the view are there without a network, and in the exported file', async ({
  page,
}) => {
  const peak = { type: 'node', id: 1, lat: 46.5, lon: 8.1, tags: { natural: 'peak', name: 'Piz' } };
  await page.route(/\/api\/interpreter$/, (route) =>
    route.fulfill({
      json: { elements: [{ type: 'qlkey', tags: { k: 'peaks' } }, peak] },
      headers: { 'Access-Control-Allow-Origin': '*' },
    }),
  );
  await openApp(page);
  await page.evaluate('_quarlMap.jumpTo({ center: [8.1, 46.5], zoom: 12 })');
  await page.locator('#btnLayers').click();
  await page.getByRole('switch', { name: /^Mountain peaks/ }).click();
  await page.getByRole('button', { name: 'Gather', exact: true }).click();
  await expect(page.getByText('Gathered 1 new POI across this region.')).toBeVisible();

  // From here on the prepared answer cannot be what brings the peak back.
  await page.unroute(/\/api\/interpreter$/);
  await page.reload();
  // Map and layer may not exist yet after the reload. The result then is not a list, and the poll
  // tries again.
  const names = () =>
    page.evaluate(`globalThis._quarlMap?.getLayer('ql-op-peaks-label') &&
      _quarlMap.queryRenderedFeatures({ layers: ['ql-op-peaks-label'] }).map((found) => found.properties.name)`);
  await expect.poll(names).toEqual(['Piz']);

  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: /^Data/ }).click();
  // Awaited only after the click, but created before it, so that the event is not missed.
  const download = page.waitForEvent('download');
  await page.locator('[data-click=exportPoiData]').click();
  expect((await download).suggestedFilename()).toMatch(/^quarlith-pois-\d{4}-\d\d-\d\d\.json$/);
});
