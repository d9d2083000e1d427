/*
 * Runs two journeys through the layers panel and compares two views of one stack: the names in the
 * list and the ids of the map's layers. Each journey changes the stack, opens the app again and
 * expects the same order. Map checks are polled because layers arrive some time after the click.
 */
import { expect, type Page, test } from '@playwright/test';
import { answerWithTile, openApp, redTile } from './steps';

test.use({ viewport: { width: 390, height: 844 } });

const listed = (page: Page) => page.locator('.active-layer-name');
/**
 * MapLibre gives its layers from the bottom up, while the list starts with the topmost. So
 * "OpenSeaMap, Ski pistes" in the list is "snowPistes, openseamap" here.
 */
const drawn = (page: Page) =>
  page.evaluate('_quarlMap.getLayersOrder().filter((id) => /^gl-(ov-|grid-lines)/.test(id)).join()');

test('overlays lie on the map as they are listed, and are there again after a reload', async ({ page }) => {
  await openApp(page);
  await page.locator('#btnLayers').click();
  for (const name of ['OpenSeaMap', 'Ski pistes', 'UTM / MGRS grid']) {
    await page.getByRole('switch', { name, exact: true }).click();
  }
  // What is switched on last goes to the top, hence the reverse of the loop.
  await expect(listed(page)).toHaveText(['UTM / MGRS grid', 'Ski pistes', 'OpenSeaMap']);

  await page.getByRole('button', { name: 'Add Base Layer' }).click();
  await page.getByRole('option', { name: 'OpenTopoMap' }).click();
  await page.getByRole('group', { name: 'OpenSeaMap' }).getByRole('button', { name: 'Move up' }).click();
  await expect(listed(page)).toHaveText(['UTM / MGRS grid', 'OpenSeaMap', 'Ski pistes']);
  await page.getByRole('group', { name: 'OpenSeaMap' }).getByRole('slider').fill('30');
  const order = 'gl-ov-snowPistes,gl-ov-openseamap,gl-ov-base:topo';
  // Only a part of the string is compared, so the layers of the grid may stand around it.
  await expect.poll(() => drawn(page)).toContain(order);

  await openApp(page); // right after the last change
  await expect.poll(() => drawn(page)).toContain(order);
  await page.locator('#mapAttrib').click();
  await expect(page.getByRole('alertdialog').or(page.getByRole('dialog', { name: 'Map data' }))).toContainText(
    '© OpenSeaMap',
  );
  await page.getByRole('button', { name: 'OK' }).click();
  await page.locator('#btnLayers').click();
  await expect(listed(page)).toHaveText(['UTM / MGRS grid', 'OpenSeaMap', 'Ski pistes']);
  await expect(page.getByRole('group', { name: 'OpenSeaMap' })).toContainText('30%');
});

test('a map service of the user’s own is over the map again after a reload, and an earthquake can be read', async ({
  page,
  context,
}) => {
  await context.route('https://maps.county.example/**', (route) => answerWithTile(route, redTile));
  const quake = { type: 'Feature', properties: { mag: 5.2 }, geometry: { type: 'Point', coordinates: [-98, 40] } };
  await context.route('https://earthquake.usgs.gov/**', (route) =>
    route.fulfill({
      json: { type: 'FeatureCollection', features: [quake] },
      headers: { 'Access-Control-Allow-Origin': '*' },
    }),
  );
  await openApp(page);
  await page.locator('#btnLayers').click();
  await page.getByText('Advanced sources').click();
  await page.getByRole('button', { name: 'Add WMS / WMTS source' }).click();
  const dialog = page.getByRole('dialog', { name: 'Add WMS/WMTS Source' });
  await dialog.getByLabel('Name', { exact: true }).fill('County parcels');
  // Typed without a scheme, whereas the route above answers only https.
  await dialog.getByLabel('Service URL').fill('maps.county.example/wms');
  await dialog.getByRole('button', { name: 'Add Source' }).click();
  await expect(listed(page)).toHaveText(['County parcels']);
  await page.getByRole('switch', { name: /^Earthquakes/ }).click();
  await expect(listed(page)).toHaveText([/^Earthquakes/, 'County parcels']);

  await openApp(page);
  // Anchored at the start: the user's own source has to be the lowest overlay, with the
  // earthquakes directly above it.
  await expect.poll(() => drawn(page)).toMatch(/^gl-ov-custom:cs_\w+,gl-ov-earthquakes-fill/);
  // Puts the earthquake in the middle, so that the click at 195, 422, half of 390 by 844, meets
  // it.
  await page.evaluate('_quarlMap.jumpTo({ center: [-98, 40], zoom: 6 })');
  const rendered = "_quarlMap.queryRenderedFeatures({ layers: ['gl-ov-earthquakes-pt'] }).length";
  await expect.poll(() => page.evaluate(rendered)).toBe(1);
  await page.locator('#map3d').click({ position: { x: 195, y: 422 } });
  await expect(page.locator('.maplibregl-popup')).toContainText('5.2');
});
