/*
 * Brings up every bar that can share a phone's screen, by recording a track, navigating to a
 * marker, measuring and drawing without ending any of them. The boxes of the bars and of the map's
 * buttons are then compared pair by pair. The result is a list of names, so a failure tells which
 * two collide.
 */
import { expect, test } from '@playwright/test';
import { addMarker, chooseInSheet, chooseTool, openApp } from './steps';

test('on a phone, all bars and a message are there at once, and none covers another or the map’s buttons', async ({
  browser,
}) => {
  const page = await browser.newPage({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
    permissions: ['geolocation'],
    geolocation: { latitude: 39.8, longitude: -98.5, accuracy: 5 },
  });
  // The user has seen why the app asks for the position.
  await page.addInitScript(`localStorage.setItem('quarlith_perms_v1', '1')`);
  await openApp(page);
  await addMarker(page, 'Car');
  await page.locator('#locateBtn').click();
  await expect(page.locator('#locateBtn')).toHaveClass(/tracking/);

  await page.locator('#btnGpsActions').click();
  await page.getByRole('button', { name: 'Record Track' }).click();
  await page.locator('#btnObjects').click();
  await page.getByRole('button', { name: 'More options' }).click();
  await page.getByRole('menuitem', { name: 'Navigate' }).click();
  // A digit shows that a position has arrived and the distance is worked out.
  await expect(page.locator('#navDist')).toContainText(/\d/);
  await chooseTool(page, 'Measure');
  await chooseInSheet(page.locator('#measurePanel'), 'Distance');
  for (const y of [150, 250]) await page.touchscreen.tap(100, y);
  await page.getByRole('button', { name: 'Done' }).click();
  await chooseTool(page, 'Line');
  await page.evaluate('quarlUndo()');

  const names = [
    '#measureLive',
    '#trackBar',
    '#navBar',
    '#drawingStatus',
    '#qStatusBanner',
    '#brControls',
    '#bottomNav',
  ];
  // Comes before the measuring, since an element that is not shown has no box and would drop out
  // of the comparison unnoticed.
  for (const name of names) await expect(page.locator(name)).toBeVisible();
  const boxes = await Promise.all(names.map(async (name) => ({ name, box: await page.locator(name).boundingBox() })));
  // Each of the 21 pairs is looked at once, as an element is compared only with those after it.
  // Two boxes overlap if each begins before the other ends, across and down. Touching is allowed:
  // a bar from y 100 to 150 doesn't cover one that begins at 150.
  const covered = boxes.flatMap(({ name, box: a }, index) =>
    boxes
      .slice(index + 1)
      .filter(
        ({ box: b }) =>
          a && b && a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height,
      )
      .map((other) => `${name} ${other.name}`),
  );
  expect(covered).toEqual([]);
  await page.close();
});
