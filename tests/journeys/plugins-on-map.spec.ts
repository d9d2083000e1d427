/*
 * Tries plugins together with the live map: picking a place, drawing moving things below the
 * user's items, and freezing the page. The steps for importing and allowing come from the shared
 * plugin steps, and the panel is opened by calling the page's own function. The last journey uses
 * several pages of one context, which share their storage, so a later page can show what became of
 * a plugin that froze an earlier one.
 */
import { expect, type Page, test } from '@playwright/test';
import { allowPlugin, importPlugin, pluginCard } from './plugin-steps';
import { addMarker, chooseBasemap, openApp, waitForMap } from './steps';

/**
 * Half of the viewport below, in pixels.
 */
const centre = { x: 195, y: 422 };
test.use({ viewport: { width: 390, height: 844 }, hasTouch: true });

async function openPlugins(page: Page): Promise<void> {
  await openApp(page);
  await page.evaluate('openPluginsPanel()');
}

test('a place is picked from a pane, which is back with what was typed, and the item is one of the user’s own', async ({
  page,
}) => {
  await openPlugins(page);
  await importPlugin(page, 'visitors');
  await allowPlugin(page);
  await page.locator('.qp-chip').tap();
  const pane = page.locator('.qp-pane');
  await pane.getByLabel('Trail').fill('North rim');
  await pane.getByRole('button', { name: 'Choose on the map' }).tap();
  await expect(page.locator('#drawingStatus')).toContainText('Tap where you counted');
  // The pane has to make room for the tap, yet keep its fields: the trail typed before is expected
  // again afterwards.
  await expect(pane).toBeHidden();
  await page.touchscreen.tap(centre.x, centre.y);
  await expect(pane.getByLabel('Trail')).toHaveValue('North rim');
  await expect(pane).toContainText('39.8');
  await pane.getByRole('button', { name: 'Save' }).tap();

  await page.reload();
  await waitForMap(page);
  await page.locator('#btnObjects').tap();
  // No number of visitors was entered, so the item ends in 0.
  await expect(page.getByRole('listitem').filter({ hasText: 'North rim: 0' })).toBeVisible();
  await page.evaluate('openPluginsPanel()');
  await expect(pluginCard(page, 'Visitors')).toContainText('Running'); // a reload is no crash
});

test('aircraft that move each second lie below the user’s items, also after a change of the basemap', async ({
  page,
  context,
}) => {
  // Counts the requests. It shifts the aircraft and later proves that the plugin still asks for
  // them.
  let time = 0;
  await context.route('https://receiver.test/**', (route) => {
    time++;
    // The remainder keeps latitudes from 30 up to 50 and longitudes from -110 up to -90. In the
    // first answer, aircraft 1 is at 30.764877, -109.420159, and each further answer adds 0.01 to
    // both until they wrap.
    const aircraft = Array.from({ length: 500 }, (_, index) => ({
      lat: 30 + ((index * 0.754877 + time * 0.01) % 20),
      lon: -110 + ((index * 0.569841 + time * 0.01) % 20),
      name: `N${index}`,
      icon: 'jet',
    }));
    return route.fulfill({ json: { aircraft }, headers: { 'Access-Control-Allow-Origin': '*' } });
  });
  await openApp(page);
  await page.evaluate('_quarlMap.jumpTo({ zoom: 4 })');
  await addMarker(page, 'Camp');
  await page.evaluate('openPluginsPanel()');
  await importPlugin(page, 'aircraft');
  await allowPlugin(page);
  await page.evaluate('closePluginsPanel()');
  // Layers are ordered from the bottom up, so a smaller index is further below. The aircraft must
  // also be drawn, as a layer without visible features would prove nothing. If the items have no
  // layer, their index is -1 and the result is false.
  const isBelowItems = () =>
    page.evaluate(`(() => {
      const order = _quarlMap.getLayersOrder();
      const [aircraft, items] = [order.findIndex((id) => /^qp-.*-ico$/.test(id)), order.indexOf('markers3d-pins')];
      const drawn = aircraft >= 0 ? _quarlMap.queryRenderedFeatures({ layers: [order[aircraft]] }) : [];
      return drawn.length > 0 && aircraft < items;
    })()`);
  await expect.poll(isBelowItems).toBe(true);
  // Gives the marker's place in pixels, or null until it is drawn, which is why it is polled
  // before the tap.
  const findCamp = () =>
    page.evaluate<{ x: number; y: number } | null>(`(() => {
      const [camp] = _quarlMap.queryRenderedFeatures({ layers: ['markers3d-pins', 'markers3d-pts'] });
      return camp ? _quarlMap.project(camp.geometry.coordinates) : null;
    })()`);
  await expect.poll(findCamp).not.toBeNull();
  const place = (await findCamp()) ?? centre;
  await page.touchscreen.tap(place.x, place.y - 5);
  await expect(page.locator('#markerDetailSheet')).toContainText('Camp');
  await page.evaluate('closeMarkerDetail()');
  await chooseBasemap(page, 'OpenTopoMap', 'topo');
  await expect.poll(isBelowItems).toBe(true);
  // A higher count than now shows that requests go on after the change of the basemap.
  const seen = time;
  await expect.poll(() => time).toBeGreaterThan(seen);
});

/** Presses the tool whose code never ends. */
async function freeze(page: Page): Promise<void> {
  // The click below takes the first chip by a plain query and swallows its errors, so the chip
  // must be there beforehand.
  await expect(page.locator('.qp-chip', { hasText: 'Freeze' })).toBeVisible();
  page.evaluate("document.querySelector('.qp-chip').click()").catch(() => {}); // is never answered
  // The timer runs outside the page. If the page is blocked, the timer wins after 3 seconds and
  // the result is undefined instead of "answers".
  const tryPage = () => Promise.race([page.evaluate("'answers'"), new Promise((resolve) => setTimeout(resolve, 3000))]);
  await expect.poll(tryPage).toBeUndefined();
}

async function expectFrozen(page: Page): Promise<void> {
  const card = pluginCard(page, 'Freeze');
  await expect(card).toContainText('Stopped: the app did not answer while this plugin was running');
  await expect(card.getByRole('checkbox')).not.toBeChecked();
}

test('a plugin that freezes the page stays off when the user comes back, also when it had run for long', async ({
  page,
  context,
}) => {
  await openPlugins(page);
  await importPlugin(page, 'freeze');
  await freeze(page);
  // A second page of the same context finds the stored state of the first, which is still frozen.
  const next = await context.newPage();
  await openPlugins(next);
  await expectFrozen(next);

  await pluginCard(next, 'Freeze').getByRole('checkbox').click();
  await expect(pluginCard(next, 'Freeze')).toContainText('Running');
  // Once the page was out of sight, the start is no longer to blame.
  await next.evaluate(`Object.defineProperty(document, 'hidden', { value: true, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
    delete document.hidden;`);
  // Lists the keys of start marks in the database. The connection is closed before the answer, so
  // that it cannot hold up an upgrade by the app.
  const listMarks = () =>
    next.evaluate(`new Promise((resolve) => {
      indexedDB.open('quarlith-parting').onsuccess = ({ target: { result: database } }) => {
        database.transaction('records').objectStore('records').getAllKeys().onsuccess = ({ target }) => {
          database.close();
          resolve(target.result.filter((key) => key.includes('plugin_start')));
        };
      };
    })`);
  await expect.poll(listMarks).toEqual([]);
  // By then the worker that watches the page has long had its file.
  const hasFile = () =>
    next
      .workers()
      .find((worker) => worker.url().includes('call-watcher'))
      ?.evaluate(`(async () => {
        const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('plugin-freezes');
        return (await (await folder.getFileHandle(self.name)).getFile()).size > 0;
      })()`)
      .catch(() => false);
  // A missing worker gives undefined and a missing file false, so both are simply tried again
  // until the file has content.
  await expect.poll(hasFile).toBe(true);
  await freeze(next);
  const last = await context.newPage();
  // Any address of the same origin gives access to its private files. This one does so without
  // starting the app, so the note is read before the app can react to it.
  await last.goto('/manifest.json');
  const readNotes = () =>
    last.evaluate(`(async () => {
      const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('plugin-freezes');
      let text = '';
      for await (const file of folder.values()) text += await (await file.getFile()).text();
      return text.trim();
    })()`);
  await expect.poll(readNotes).toBe('test.freeze');
  await openPlugins(last);
  await expectFrozen(last);
});
