/*
 * Starts with a stored view of the whole country and checks what the map itself reports: its
 * rendered layers, projection, pitch, centre and zoom. The country borders serve as the sign that
 * there is a map to see, also after a change of view or a reload. The last journey goes where
 * detail is lacking and follows the note about it through three states.
 */
import { expect, type Page, test } from '@playwright/test';
import { wholeCountry } from './known-map';
import { chooseBasemap } from './steps';

test.use({ storageState: wholeCountry });

/** The layers of the style that have something to show in the view. */
const drawnLayers = (page: Page): Promise<string[]> =>
  page.evaluate(
    'globalThis._quarlMap?.loaded() ? [...new Set(_quarlMap.queryRenderedFeatures().map(({ layer }) => layer.id))] : []',
  );

/**
 * Asks again until the layer appears. While the map is still loading the list is empty, which
 * counts as not yet and not as a failure.
 */
const expectDrawn = (page: Page, layer: string) => expect.poll(() => drawnLayers(page)).toContain(layer);

test('without a network the first start shows the world, in every view', async ({ page }) => {
  await page.goto('/');
  await expectDrawn(page, 'ql-border-country');
  await page.getByRole('button', { name: 'Toggle 3D globe' }).click();
  await expect.poll(() => page.evaluate('_quarlMap.getProjection()?.type')).toBe('globe');
  await expectDrawn(page, 'ql-border-country');
  await page.getByRole('button', { name: 'Toggle 3D terrain' }).click();
  await expect.poll(() => page.evaluate('_quarlMap.getPitch()')).toBe(50);
  await expectDrawn(page, 'ql-border-country');
});

test('the chosen basemap and the place are there at the next start', async ({ page }) => {
  await page.goto('/');
  await expectDrawn(page, 'ql-border-country');
  await page.mouse.move(400, 200);
  await page.mouse.wheel(0, 900);
  // The stored view began at zoom 4. The place has to differ clearly from it, or a start that
  // ignored the newer place would pass as well.
  await expect.poll(() => page.evaluate('_quarlMap.getZoom()')).toBeLessThan(3.5);
  await chooseBasemap(page, 'VersaTiles Graybeard', 'vector:vt-graybeard');
  await expect(page.getByTitle('Change base layer')).toContainText('VersaTiles Graybeard');
  // Six decimals, as text, so that tiny rounding differences after the reload don't count.
  const readPlace = () => page.evaluate('[_quarlMap.getCenter().lng.toFixed(6), _quarlMap.getZoom().toFixed(6)]');
  const readStored = () =>
    page.evaluate(
      '(({ baseLayer, mapZoom }) => [baseLayer, mapZoom])(JSON.parse(localStorage.quarlith_settings_mirror))',
    );
  // The next start reads what is stored, so both the basemap and the exact zoom have to be there
  // before the reload.
  await expect.poll(readStored).toEqual(['vector:vt-graybeard', await page.evaluate('_quarlMap.getZoom()')]);
  const place = await readPlace();

  await page.reload();
  await expectDrawn(page, 'ql-border-country');
  expect(await page.evaluate('__quarlBaseKey()')).toBe('vector:vt-graybeard');
  expect(await readPlace()).toEqual(place);
});

test('the map says where it has no more than an overview, and where it has nothing', async ({ page, context }) => {
  await page.goto('/');
  await expectDrawn(page, 'ql-border-country');
  const note = page.locator('#missingDetail');
  await expect(note).toBeEmpty();
  await page.evaluate('_quarlMap.jumpTo({ center: [8.5, 47.3], zoom: 9 })');
  await expect(note).toHaveText('Overview only, without detail');
  const headers = { 'Access-Control-Allow-Origin': '*' };
  // A 404 is an answer: the service has nothing for this place. Without the header the browser
  // would hide the status from the page and report a failed request, as if the network were gone.
  await context.route('https://tiles.versatiles.org/**', (route) => route.fulfill({ status: 404, headers }));
  await expect(note).toBeEmpty(); // the service is back, and has nothing to draw here

  await chooseBasemap(page, 'OpenTopoMap', 'topo');
  await page.keyboard.press('Escape');
  await expect(note).toContainText('No map is saved here.');
  // The note is more than text: its button leads to the choice of another basemap.
  await note.getByRole('button').click();
  await expect(page.locator('#basePickerSheet')).toBeVisible();
});
