/*
 * Moves a small plan out of the app and back in, once as a saved map and once as a package for
 * another device. Both journeys import the same plan, then compare what returns with what was
 * there. The exported text serves as the measure for the first, the lists of items and offline
 * maps for the second.
 */
import { readFile } from 'node:fs/promises';
import { expect, type Page, test } from '@playwright/test';
import { openApp } from './steps';

const photo =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==';
/**
 * The line names its period by id, "night", and the list at the end gives that id its name. An
 * export that contains "Night 1" has therefore kept more than the items.
 */
const plan = {
  type: 'FeatureCollection',
  features: [
    {
      type: 'Feature',
      properties: { type: 'marker', name: 'Camp', folder: 'Base', pinIcon: 'tent', photo },
      geometry: { type: 'Point', coordinates: [-98, 40] },
    },
    {
      type: 'Feature',
      properties: { type: 'assignment-line', name: 'Ridge', sar: { OpPeriod: 'night', AssignedTo: 'Team 2' } },
      geometry: {
        type: 'LineString',
        coordinates: [
          [-98, 40],
          [-98.1, 40.1],
        ],
      },
    },
  ],
  opperiods: [{ id: 'night', name: 'Night 1' }],
};

const items = (page: Page) => page.locator('#objectsList .obj-item .obj-name');

/**
 * Button and dialog share one name. The result is a locator, searched anew at each use, so it
 * stays valid after the dialog was closed and opened again.
 */
async function openFromMenu(page: Page, name: string) {
  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name, exact: true }).click();
  return page.getByRole('dialog', { name, exact: true });
}

/**
 * Returns only after the banner confirms the import, so that callers can rely on the items.
 */
async function importFile(page: Page, name: string, buffer: Buffer): Promise<void> {
  await page.locator('#importFile').setInputFiles({ name, mimeType: 'application/octet-stream', buffer });
  await expect(page.locator('#qStatusBanner')).toContainText('Imported');
}

/**
 * Needs the panel of objects to be open, as the button is searched there.
 */
async function backUp(page: Page): Promise<string> {
  const download = page.waitForEvent('download');
  await page.locator('#objPanel').getByRole('button', { name: 'Export' }).click();
  return readFile(await (await download).path(), 'utf8');
}

test('a saved map brings back all that was on the map, each time, also after a reload', async ({ page }) => {
  await openApp(page);
  await importFile(page, 'plan.geojson', Buffer.from(JSON.stringify(plan)));
  await page.locator('#btnObjects').click();
  const before = await backUp(page);
  expect(before).toContain(photo);
  expect(before).toContain('Night 1');

  const maps = await openFromMenu(page, 'Saved Maps');
  await maps.getByRole('button', { name: 'Save current map' }).click();
  await page.getByRole('textbox', { name: 'Save this map as' }).fill('Plan');
  await page.keyboard.press('Enter');
  await expect(maps.getByRole('listitem')).toContainText('2 objects');

  // The second round shows that loading a saved map neither uses it up nor changes it.
  for (const _ of [1, 2]) {
    await page.locator('#btnObjects').click();
    await page.locator('#objPanel').getByRole('button', { name: 'Delete All' }).click();
    await page.locator('.q-dlg').getByRole('button', { name: 'Delete' }).click();
    // The map must be empty first, or the items found later could be the old ones.
    await expect(items(page)).toHaveCount(0);

    await openFromMenu(page, 'Saved Maps');
    await maps.getByRole('button', { name: 'Load' }).click();
    await page.getByRole('dialog', { name: 'Load saved map' }).getByRole('button', { name: 'Load' }).click();
    await expect(maps).toBeHidden();
    await page.locator('#btnObjects').click();
    await expect(items(page)).toHaveText(['Ridge', 'Camp']);
    // Compares the whole text, so photo, folder, period and order must all come back exactly.
    expect(await backUp(page)).toBe(before);
  }
  await page.reload();
  await page.locator('#btnObjects').click();
  await expect(items(page)).toHaveText(['Ridge', 'Camp']);
  expect(await backUp(page)).toBe(before);
});

test('a map package takes the map and its offline maps to another device', async ({ page, browser }) => {
  test.slow(); // two devices start one after the other
  await openApp(page);
  await importFile(page, 'plan.geojson', Buffer.from(JSON.stringify(plan)));
  const offline = await openFromMenu(page, 'Map Data');
  const world = await readFile('public/data/world.pmtiles');
  for (const count of [1, 2]) {
    // The first file is one byte longer than the original, the second two. PMTiles are read by the
    // offsets in their header, so zeros at the end do no harm.
    const buffer = Buffer.concat([world, Buffer.alloc(count)]); // two maps of one name, not one map twice
    const choosing = page.waitForEvent('filechooser');
    await offline.getByRole('button', { name: 'Import' }).click();
    await (await choosing).setFiles({ name: 'world.pmtiles', mimeType: 'application/octet-stream', buffer });
    await expect(offline.getByRole('article')).toHaveCount(count);
  }
  const download = page.waitForEvent('download');
  // Without void, evaluate would wait for a promise returned by the export, which goes on only
  // after the choice on the next line.
  await page.evaluate('void exportMapPackage()');
  await page.getByRole('button', { name: 'Map items + offline maps for this area' }).click();
  const file = await readFile(await (await download).path());

  // A new context has storage of its own and so starts without the items and maps of the first.
  const other = await (await browser.newContext()).newPage();
  await openApp(other);
  await other.locator('#importFile').setInputFiles({ name: 'map.zip', mimeType: 'application/zip', buffer: file });
  await other.getByRole('dialog', { name: 'Load saved map' }).getByRole('button', { name: 'Load' }).click();
  await other.locator('#btnObjects').click();
  await expect(items(other)).toHaveText(['Ridge', 'Camp']);
  // Both maps must arrive, although they have the same name.
  await expect((await openFromMenu(other, 'Map Data')).getByRole('article')).toHaveCount(2);
});
