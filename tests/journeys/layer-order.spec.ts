/*
 * Turns on what the app can draw over the basemap, in a sequence unlike the expected stacking: the
 * print frame, which lies on top, comes before the grid, the wind and the sea marks, which lie at
 * the bottom. The layer ids of the map are then compared with the whole list, so a missing, extra
 * or misplaced layer fails. A change of basemap follows, after which the remaining layers must be
 * back in the same order.
 */
import { expect, type Page, test } from '@playwright/test';
import { addMarker, chooseBasemap, chooseInSheet, chooseTool, openApp, saveItem } from './steps';

test.use({ permissions: ['geolocation'], geolocation: { latitude: 46.5, longitude: 8, accuracy: 8 } });

/** From the bottom to the top. */
const order = [
  'gl-ov-openseamap',
  'quarl-wind-barbs',
  'quarl-wind-labels',
  'gl-grid-casing',
  'gl-grid-lines',
  'gl-grid-labels',
  'gldraft-fill',
  'gldraft-line',
  'gldraft-verts',
  'polys3d-fill',
  'polys3d-outline',
  'lines3d',
  'gl-measure-line',
  'gl-nav-line',
  'gl-nav-end-pts',
  'marker-preview-tip',
  'marker-preview-pins',
  'markers3d-pins',
  'markers3d-pts',
  'markers3d-labels',
  'gps3d-cone',
  'gps3d-pulse',
  'gps3d-arrow',
  'gps3d-label',
  'print-cover-fill',
  'print-cover-line',
];

/**
 * Keeps the ids with one of the app's prefixes, so the basemap's own layers don't count. MapLibre
 * lists layers from the bottom up, as the expected list does.
 */
const drawn = (page: Page) =>
  page.evaluate<string[]>(
    '_quarlMap.getLayersOrder().filter((id) => /^(gl|gps3d|quarl-wind|marker|lines3d|polys3d|print)/.test(id))',
  );

const clickMap = async (page: Page, points: [number, number][]) => {
  for (const [x, y] of points) await page.mouse.click(x, y);
};

test('what the app draws lies in one order, whatever came first, and also over another basemap', async ({
  page,
  context,
}) => {
  // Runs before the scripts of the page, so the app finds the flag at its very start.
  await context.addInitScript(`localStorage.setItem('quarlith_perms_v1', '1')`);
  // Answers with one entry for each latitude asked for: 'latitude=46,47' gives two, and a request
  // without latitudes an empty list.
  await context.route('https://api.open-meteo.com/v1/forecast**', (route) => {
    const latitudes = new URL(route.request().url()).searchParams.get('latitude')?.split(',') ?? [];
    const current = { wind_speed_10m: 20, wind_direction_10m: 270 };
    return route.fulfill({
      json: latitudes.map((latitude) => ({ latitude, longitude: 8, current })),
      headers: { 'Access-Control-Allow-Origin': '*' },
    });
  });
  await openApp(page);
  await page.evaluate('toggleGPS()');
  await expect.poll(() => drawn(page)).toContain('gps3d-arrow');
  await page.evaluate(`navigateToPoint({ lat: 46.6, lng: 8.1 }, 'Hut')`);
  await chooseTool(page, 'Measure');
  await chooseInSheet(page.locator('#measurePanel'), 'Distance');
  await clickMap(page, [
    [300, 100],
    [350, 150],
  ]);
  await page.getByRole('button', { name: 'Done' }).click();
  await addMarker(page, 'Camp');
  await chooseTool(page, 'Line');
  await clickMap(page, [
    [300, 120],
    [350, 150],
  ]);
  await page.getByRole('button', { name: 'Done' }).click();
  await saveItem(page, 'Ridge');
  await chooseTool(page, 'Polygon');
  await clickMap(page, [
    [300, 120],
    [350, 150],
    [300, 200],
  ]);
  await page.getByRole('button', { name: 'Done' }).click();
  await saveItem(page, 'Area');
  // The print panel is opened only once the polygon is drawn, which keeps the sequence of
  // additions fixed.
  await expect.poll(() => drawn(page)).toContain('polys3d-fill');
  await page.evaluate('openPrintPanel()');
  await expect.poll(() => drawn(page)).toContain('print-cover-line');
  await page.evaluate('toggleUtmGrid(true)');
  await page.evaluate('toggleWindPlot(true)');
  await page.evaluate(`toggleOverlayCatalog('openseamap')`);
  await expect.poll(() => drawn(page)).toEqual(order);

  await page.evaluate('closePrintPanel()');
  await chooseBasemap(page, 'OpenTopoMap', 'topo');
  // The print panel is closed, and the layers of the marker preview and of the drawing are not
  // expected over the new basemap. That takes 7 of the 26 ids away and leaves 19, still in order.
  await expect.poll(() => drawn(page)).toEqual(order.filter((id) => !/^(print|marker-preview|gldraft)/.test(id)));
});
