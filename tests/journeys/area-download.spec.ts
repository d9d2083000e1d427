/*
 * Downloads an area of a map, closes the page halfway, and checks that the next page of the same
 * browser context finishes the job. Each served tile carries its own name, so the finished archive
 * can be compared with the plan tile by tile. The archive is read straight from the browser's
 * storage, not through the app, and parsed here in the test process.
 */
import { type BrowserContext, expect, type Page, test } from '@playwright/test';
import { PMTiles } from 'pmtiles';
import type { ArchiveRecord } from '../../src/archives/archive-record';
import { planTiles } from '../../src/archives/tile-maths';
import { answerWithTile, chooseBasemap, openApp, redTile } from './steps';

test.use({ serviceWorkers: 'allow' });

/**
 * Takes the first zoom/column/row group of an address, so a path ending in 7/20/45.png gives
 * 7/20/45.
 */
const tileName = (address: string): string => address.match(/\d+\/\d+\/\d+/)?.[0] ?? '';

/** Behind its picture, each tile has its own name. Beyond `maxZoom` no answers come. */
async function serveTiles(context: BrowserContext, maxZoom = Number.POSITIVE_INFINITY): Promise<void> {
  const tiles = 'https://*.tile.opentopomap.org/**';
  // Drops the handler of an earlier call, so that a second call lifts the zoom limit.
  await context.unroute(tiles);
  await context.route(tiles, async (route) => {
    const name = tileName(route.request().url());
    // The zoom is the number before the first slash. Returning without an answer leaves the
    // request hanging, so the download neither ends nor sees an error.
    if (Number.parseInt(name, 10) > maxZoom) return;
    const body = Buffer.concat([redTile, Buffer.from(name)]);
    await answerWithTile(route, body);
  });
}

async function startDownload(page: Page): Promise<void> {
  await chooseBasemap(page, 'OpenTopoMap', 'topo');
  await page.keyboard.press('Escape');
  await page.locator('#btnMenu').click();
  await page.locator('[data-click="startAreaSelect"]').click();
  await page.locator('#areaDownloadBtn').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Download', exact: true }).click();
}

/** Reads a saved map out of the page's storage. */
async function readArchive(page: Page): Promise<{ record: ArchiveRecord; archive: PMTiles }> {
  const { record, content } = await page.evaluate(async () => {
    const database = await new Promise<IDBDatabase>((resolve) => {
      const request = indexedDB.open('quarlith');
      request.onsuccess = () => resolve(request.result);
    });
    // The first record is the one used, which is enough while the context has saved a single map.
    const [record] = await new Promise<ArchiveRecord[]>((resolve) => {
      const request = database.transaction('offline_archives').objectStore('offline_archives').getAll();
      request.onsuccess = () => resolve(request.result);
    });
    database.close();
    const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('vusk-archives');
    const file = await (await folder.getFileHandle(record.fileName)).getFile();
    const content = await new Promise<string>((resolve) => {
      const reader = new FileReader();
      // A page call can't hand back raw bytes as they are, so they travel as base64, the part of
      // the data URL after its comma.
      reader.onload = () => resolve(String(reader.result).split(',')[1]);
      reader.readAsDataURL(file);
    });
    return { record, content };
  });
  const bytes = new Uint8Array(Buffer.from(content, 'base64'));
  const archive = new PMTiles({
    getKey: () => record.id,
    // The copy made by slice has a buffer of just the wanted range; a subarray would expose the
    // buffer of the whole file.
    getBytes: async (start, length) => ({ data: bytes.slice(start, start + length).buffer }),
  });
  return { record, archive };
}

test('an area download that is cut off by closing the page goes on at the next start, tile for tile', async ({
  page,
  context,
}) => {
  test.setTimeout(600_000);
  await serveTiles(context, 7);
  await openApp(page);
  await startDownload(page);
  // A count that starts with 1 to 9 shows that some progress was made before the page closes.
  await expect(page.locator('#areaDownloadProgress')).toContainText(/Downloading [1-9]/);
  await page.close();

  await serveTiles(context);
  const nextPage = await context.newPage();
  await openApp(nextPage);
  // Thousands of tiles take minutes on a busy machine.
  await expect(nextPage.getByRole('alert')).toContainText('Map saved: "OpenTopoMap', { timeout: 400_000 });
  const { record, archive } = await readArchive(nextPage);
  // With this template a planned tile's url has the same form as the name that was served behind
  // its picture.
  const plan = planTiles({ ...record, urlTemplate: '{z}/{x}/{y}' });
  expect(record.sourceMeta).toMatchObject({ planned: plan.length, written: plan.length, dropped: 0 });
  for (const { z, x, y, url } of plan) {
    // A tile that isn't in the archive becomes an empty buffer, whose name can't equal the url.
    const tile = Buffer.from((await archive.getZxy(z, x, y))?.data ?? new ArrayBuffer(0));
    expect(tile.subarray(redTile.length).toString()).toBe(url);
  }
});
