/*
 * Draws, saves, deletes and cancels items as a user would, and reads the result from the rendered
 * map, not from the app's storage. Most checks poll, because an item is drawn some time after the
 * click that saves it. Camera checks compare a position read before a gesture with one read during
 * or after it. The phone journeys open pages of their own with touch, and send raw touch events
 * where a tap is not enough.
 */
import { expect, type Page, test } from '@playwright/test';
import { addMarker, chooseTool, openApp, saveItem, waitForMap } from './steps';

/** Names of the items that the map shows. */
const drawnItems = (page: Page): Promise<string[]> =>
  page.evaluate(`(() => {
    const layers = ['markers3d-pins', 'markers3d-pts', 'lines3d', 'polys3d-fill'].filter((id) => globalThis._quarlMap?.getLayer(id));
    const features = layers.length > 0 ? _quarlMap.queryRenderedFeatures({ layers }) : [];
    return [...new Set(features.map(({ properties }) => properties.name))].sort();
  })()`);

/**
 * Gives a locator and not an answer, so the caller still has to expect something of it or click in
 * it. The name matches as a part of the text: 'Ridge' would also find 'Ridge 2'.
 */
const isSaved = (page: Page, name: string) => page.getByRole('listitem').filter({ hasText: name });

/** The map takes up a movement at its next frame, which a slow machine may draw only after the gesture has ended. */
const nextFrame = (page: Page) => page.evaluate('new Promise((resolve) => requestAnimationFrame(() => resolve(true)))');

test.describe('with the service worker', () => {
  test.use({ serviceWorkers: 'allow' });

  test('what is drawn is there after a reload without a network, and a deletion can be undone', async ({
    page,
    context,
  }) => {
    await openApp(page);
    // The reload without a network depends on an active worker. The result is mapped to true
    // because the registration itself can't be handed back to the test.
    await page.evaluate('navigator.serviceWorker.ready.then(() => true)');
    await addMarker(page, 'Base camp');

    await chooseTool(page, 'Line');
    await expect(page.locator('#drawingStatus')).toContainText('Click to add points');
    // The clicks that follow are meant for the map, so the menu has to be out of the way first.
    await expect(page.locator('#addObjMenu')).toBeHidden();
    for (const [x, y] of [
      [450, 120],
      [550, 160],
      [620, 130],
    ]) {
      await page.mouse.click(x, y);
    }
    await expect(page.locator('#drawingStatus')).toContainText('3 points');
    await page.getByRole('button', { name: 'Done' }).click();
    await saveItem(page, 'Ridge');
    await expect.poll(() => drawnItems(page)).toEqual(['Base camp', 'Ridge']);

    // Only after both items were seen on the map, so that what the reload shows must come from the
    // device.
    await context.setOffline(true);
    await page.reload();
    await expect.poll(() => drawnItems(page)).toEqual(['Base camp', 'Ridge']);

    await page.locator('#btnObjects').click();
    await isSaved(page, 'Ridge').getByRole('button', { name: 'More options' }).click();
    await page.getByRole('menuitem', { name: 'Delete' }).click();
    await expect.poll(() => drawnItems(page)).toEqual(['Base camp']);
    await page.locator('#qUndoSnack').getByRole('button', { name: 'Undo' }).click();
    await expect.poll(() => drawnItems(page)).toEqual(['Base camp', 'Ridge']);
  });
});

test('an item saved right before the page closes is there at the next start', async ({ page }) => {
  await openApp(page);
  await chooseTool(page, 'Marker');
  // The page ends with the first sign that the item is saved.
  const reload = page.waitForEvent('load');
  // The observer runs when the class of the dialog changes. While 'open' is among the classes the
  // left side is true and nothing happens; once it is gone, the right side reloads the page in
  // that same callback, which leaves the app hardly any time to finish its writing.
  await page.locator('#editDialog').evaluate((dialog) => {
    const isClosed = () => dialog.classList.contains('open') || location.reload();
    new MutationObserver(isClosed).observe(dialog, { attributeFilter: ['class'] });
  });
  await saveItem(page, 'Last camp');
  // Without this wait the item could be read from the page that is about to go, which would prove
  // nothing about the next start.
  await reload;
  await expect.poll(() => drawnItems(page)).toEqual(['Last camp']);
});

test('the shortcut for a new marker counts once, not at every reload', async ({ page }) => {
  await page.goto('/?action=marker');
  await expect(page.locator('#editDialog')).toBeVisible();
  await page.reload();
  await waitForMap(page);
  // The address has lost its query by now, so a further reload has nothing left that would open
  // the dialog.
  expect(new URL(page.url()).search).toBe('');
  await expect(page.locator('#editDialog')).toBeHidden();
});

test('items made in two open pages are all there in both', async ({ page, context }) => {
  const other = await context.newPage();
  // Both pages are open before the first item is made. Each has to take up the item of the other
  // while it runs, and can't have read it at its start.
  for (const each of [page, other]) await openApp(each);
  await addMarker(page, 'North team');
  await addMarker(other, 'South team');
  for (const each of [page, other]) {
    await each.locator('#btnObjects').click();
    for (const name of ['North team', 'South team']) await expect(isSaved(each, name)).toBeVisible();
  }
});

test('on a phone, the taps and drags of a drawing leave the map where it is', async ({ browser }) => {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });
  // The touchscreen of Playwright can only tap. Drags and two fingers need the DevTools protocol,
  // which Chromium alone offers.
  const session = await page.context().newCDPSession(page);
  // The place in the list is the id of the finger, so a finger keeps its id from one event to the
  // next as long as the order stays the same. A call without places sends an empty list, which
  // means that all fingers are lifted.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: [x: number, y: number][]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: places.map(([x, y], id) => ({ x, y, id })) });
  // Sent at once, since the browser goes by the time between them.
  const tap = (x: number, y: number) => Promise.all([touch('touchStart', [x, y]), touch('touchEnd')]);
  const readCamera = () => page.evaluate('[_quarlMap.getZoom(), _quarlMap.getCenter().toString()]');
  const bar = page.locator('#drawingStatus');
  const dialog = page.locator('#editDialog');
  await openApp(page);
  const camera = await readCamera();

  await chooseTool(page, 'Line');
  await expect(page.locator('#addObjBackdrop')).toBeHidden();
  await tap(100, 200);
  await expect(bar).toContainText('1 point');
  // The point that was just made is dragged at once.
  await touch('touchStart', [100, 200]);
  // The finger goes from y 200 down to 300 and takes the point along.
  for (const y of [220, 260, 300]) await touch('touchMove', [100, y]);
  // Read while the finger is still down, so that a map that follows it is caught in the act.
  expect(await readCamera()).toEqual(camera);
  await touch('touchEnd');
  await page.waitForTimeout(600); // so that the next tap is one of its own
  // Two taps 8 pixels apart, sent together, count as a double tap. It has to finish the line and
  // open the dialog, and must not zoom the map.
  await Promise.all([tap(250, 300), tap(258, 300)]);
  await expect(dialog).toBeVisible();
  expect(await readCamera()).toEqual(camera);
  await dialog.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => drawnItems(page)).toEqual(['Line 1']);
  // The next gesture is for the map, which is free again only when the backdrop is gone.
  await expect(page.locator('#editBackdrop')).toBeHidden();

  // The opposite check: with the drawing finished, two fingers must move the camera again. They
  // start 100 pixels apart and spread to 140, 180 and 220.
  await touch('touchStart', [150, 300], [250, 300]);
  for (const reach of [20, 40, 60]) {
    await touch('touchMove', [150 - reach, 300], [250 + reach, 300]);
    await nextFrame(page);
  }
  await touch('touchEnd');
  await expect.poll(readCamera).not.toEqual(camera);
  // A page from the browser fixture has its own context, which the test has to close itself.
  await page.close();
});

test('on a phone, the next marker begins where the last one was cancelled', async ({ browser }) => {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true });
  await openApp(page);
  const readCentre = () => page.evaluate('_quarlMap.getCenter().toString()');
  const centre = await readCentre();
  const position = page.locator('#edCoords');
  await chooseTool(page, 'Marker');
  const first = await position.inputValue();
  // Without a shift of the camera first, the check after the cancelling would pass even if nothing
  // were restored.
  await expect.poll(readCentre).not.toBe(centre); // the pin is shown above the dialog
  await page.locator('#editDialog').getByRole('button', { name: 'Cancel' }).tap();
  // Read once and not polled: the camera has to be back as soon as the tap is done.
  expect(await readCentre()).toBe(centre);
  await chooseTool(page, 'Marker');
  // The coordinates are compared as the text of the field, so they must agree to the last digit
  // shown.
  await expect(position).toHaveValue(first);
  await page.close();
});

test('beside the dialog of a new item the map can be moved, and a click there closes the dialog', async ({ page }) => {
  await openApp(page);
  await chooseTool(page, 'Marker');
  await expect(page.locator('#editDialog')).toBeVisible();
  const readCentre = () => page.evaluate('_quarlMap.getCenter().toString()');
  const centre = await readCentre();
  await expect(page.locator('#addObjBackdrop')).toBeHidden();
  await page.mouse.move(600, 200);
  await page.mouse.down();
  // Five moves of 20 pixels across and 10 down, each given a frame, so that the map sees a drag
  // and not one jump.
  for (const step of [20, 40, 60, 80, 100]) {
    await page.mouse.move(600 + step, 200 + step / 2);
    await nextFrame(page);
  }
  await page.mouse.up();
  await expect.poll(readCentre).not.toBe(centre);
  await expect(page.locator('#editDialog')).toBeVisible();
  // A click right after the dialog has opened would be the second one of a double click.
  await page.waitForTimeout(600);
  await page.mouse.click(600, 200);
  await expect(page.locator('#editDialog')).toBeHidden();
});
