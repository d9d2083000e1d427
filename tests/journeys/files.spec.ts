/*
 * Takes files in and out through the app's import field and export button, and reads the item list
 * after each step. A track is imported twice, the map is exported and cleared, and the exported
 * file is imported again. Unreadable JSON ends the test, and must give a message.
 */
import { readFile } from 'node:fs/promises';
import { expect, type Page, test } from '@playwright/test';
import { openApp } from './steps';

const gpx = `<?xml version="1.0"?><gpx version="1.1" xmlns="http://www.topografix.com/GPX/1/1">
<wpt lat="46.5" lon="8"><name>Hut</name><type>Friends</type></wpt>
<trk><name>Ridge</name><trkseg><trkpt lat="46.5" lon="8"/><trkpt lat="46.6" lon="8.1"/></trkseg></trk></gpx>`;

/**
 * The type is a general one for every file, so it tells the app nothing about the format.
 */
const importFile = (page: Page, name: string, content: string | Buffer): Promise<void> =>
  page
    .locator('#importFile')
    .setInputFiles({ name, mimeType: 'application/octet-stream', buffer: Buffer.from(content) });
const items = (page: Page) => page.locator('#objectsList .obj-item .obj-name');

test('a friend’s track comes in once, and a backup brings the cleared map back', async ({ page }) => {
  await openApp(page);
  await page.locator('#btnObjects').click();
  // Proves that the button opens a file chooser; the files themselves are put straight into the
  // input.
  const chooser = page.waitForEvent('filechooser');
  await page.locator('#objPanel').getByRole('button', { name: 'Import' }).click();
  await chooser;
  for (const _ of [1, 2]) {
    // The name is in capitals, so the ending must be recognised in either case.
    await importFile(page, 'TRACK.GPX', gpx);
    await expect(page.locator('#qStatusBanner')).toHaveText('Imported 2 objects');
    // Without this, the second round would find the first round's banner and pass too early.
    await page.evaluate('document.getElementById("qStatusBanner").remove()');
    // A list of texts must match in number and order, so a second Hut or Ridge fails.
    await expect(items(page)).toHaveText(['Hut', 'Ridge']);
  }
  // The map was elsewhere.
  await expect.poll(() => page.evaluate('_quarlMap.getBounds().contains([46.5, 8])')).toBe(true);

  const download = page.waitForEvent('download');
  await page.locator('#objPanel').getByRole('button', { name: 'Export' }).click();
  const backup = await readFile(await (await download).path());
  await page.locator('#objPanel').getByRole('button', { name: 'Delete All' }).click();
  await page.locator('.q-dlg').getByRole('button', { name: 'Delete' }).click();
  await expect(items(page)).toHaveCount(0);

  await importFile(page, 'backup.geojson', backup);
  await expect(items(page)).toHaveText(['Hut', 'Ridge']);
  // "Friends" was the waypoint's type in the track, and has to survive both the export and the
  // import.
  await expect(page.locator('#objectsList')).toContainText('Friends');

  // Cut off before a value, so it can't be parsed.
  await importFile(page, 'broken.json', '{"type":');
  await expect(page.locator('.q-dlg')).toContainText('Failed to parse file');
});
