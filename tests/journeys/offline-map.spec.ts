/*
 * Downloads a framed area of a tiled basemap, goes offline and makes the saved area the map, in a
 * browser cut down to what an old iPhone can do. The limits have to be in place before the first
 * page opens, both in the page and in its workers. Success is judged by colour: a small spot of
 * the map is photographed when empty, when green from the service, and again from the saved area
 * before and after a reload.
 */
import { type BrowserContext, expect, type Page, test } from '@playwright/test';
import { wholeCountry } from './known-map';
import { answerWithTile, chooseBasemap, waitForMap } from './steps';

test.use({ serviceWorkers: 'allow', storageState: wholeCountry });

/** One green pixel, which the map stretches over each tile. */
const greenTile = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGMQWRAFAAHaAQ/hm5FXAAAAAElFTkSuQmCC',
  'base64',
);
const tileService = 'https://*.tile.openstreetmap.org/**';

const serveTiles = (context: BrowserContext) => context.route(tileService, (route) => answerWithTile(route, greenTile));

const expectKey = (page: Page, key: RegExp) => expect.poll(() => page.evaluate('__quarlBaseKey()')).toMatch(key);

/**
 * What browsers on iPhones lack: files in messages to workers, moves that don't name the folder, and streams into files;
 * and what those on older ones lack besides.
 */
function limitBrowser(): void {
  // This function is turned into text and run in pages and in workers, so it can use nothing from
  // outside its own body.
  const missing: [object | undefined, string[]][] = [
    [URL, ['parse', 'canParse']],
    [AbortSignal, ['any']],
    [globalThis.Element?.prototype, ['checkVisibility']], // workers have no elements
    [StorageManager.prototype, ['estimate']],
  ];
  // Skips an owner that doesn't exist, as in a worker, and doesn't complain about a name that is
  // already absent.
  for (const [owner, names] of missing) for (const name of names) if (owner) Reflect.deleteProperty(owner, name);
  // Looks through nested objects and lists, so a handle inside { job: { file } } is found too.
  // Typed arrays are left out, as their values would be walked number by number.
  const holdsFile = (value: unknown): boolean =>
    value instanceof FileSystemHandle ||
    (value instanceof Object && !ArrayBuffer.isView(value) && Object.values(value).some(holdsFile));
  const { postMessage } = Worker.prototype;
  // A plain function and not an arrow, because the original needs the worker as its 'this'. The
  // other arguments, such as a list of transfers, are passed on.
  Worker.prototype.postMessage = function (message: unknown, ...rest: unknown[]) {
    if (holdsFile(message)) throw new DOMException('The object can not be cloned.', 'DataCloneError');
    postMessage.apply(this, [message, ...rest] as Parameters<typeof postMessage>);
  };
  const files = FileSystemFileHandle.prototype as FileSystemFileHandle & { move(...place: unknown[]): Promise<void> };
  const { move } = files;
  // With a new name alone the call is rejected; with a folder and a name it goes through to the
  // real one.
  files.move = async function (...place) {
    if (place.length < 2) throw new TypeError('Not enough arguments');
    await move.apply(this, place);
  };
  Reflect.deleteProperty(files, 'createWritable');
}

async function actAsPhone(context: BrowserContext): Promise<void> {
  // Reaches pages and frames, but not workers, which is why their scripts are changed on the way
  // below.
  await context.addInitScript(limitBrowser);
  await context.route('**/assets/*-worker-*.js', async (route) => {
    const response = await route.fetch();
    // The limits are put in front of the worker's own code, so they hold before it looks for what
    // the browser can do.
    await route.fulfill({ response, body: `(${limitBrowser})();\n${await response.text()}` });
  });
}

/** The records that have a second copy. */
const listCopies = (page: Page): Promise<string[]> =>
  page.evaluate(async () => {
    const names: string[] = [];
    const root = await navigator.storage.getDirectory();
    // Goes through folders and then the names in them. The outer folder is created if need be, so
    // that a poll before the first copy gets an empty list and not an error.
    for await (const folder of (await root.getDirectoryHandle('quarlith-copies', { create: true })).values()) {
      for await (const name of (folder as FileSystemDirectoryHandle).keys()) names.push(name);
    }
    return names;
  });

/** What the map shows near its middle, beside the crosshair and the panels. */
async function readColour(page: Page): Promise<string> {
  await waitForMap(page);
  // Two by two pixels as an encoded picture: equal colours give equal text, so comparing strings
  // is enough.
  const picture = await page.screenshot({ clip: { x: 560, y: 200, width: 2, height: 2 } });
  return picture.toString('base64');
}

async function pullCorner(page: Page, x: number, y: number): Promise<void> {
  const corner = await page.locator('.area-handle-se').boundingBox();
  if (!corner) throw new Error('the box has no corner');
  // Grabs the handle a little inside its edge. The target counts from the handle's own corner:
  // with -40 the pointer travels 47 pixels to the left and up.
  await page.mouse.move(corner.x + 7, corner.y + 7);
  await page.mouse.down();
  await page.mouse.move(corner.x + x, corner.y + y, { steps: 5 });
  await page.mouse.up();
}

test('an area framed on the map is downloaded, and is the map when the network is gone, also on an old iPhone', async ({
  page,
  context,
}) => {
  await actAsPhone(context);
  await serveTiles(context);
  await page.goto('/');
  // Taken before the tiled basemap is chosen, as the colour that must no longer be there once
  // tiles are drawn.
  const empty = await readColour(page);
  await chooseBasemap(page, 'OpenStreetMap', 'osm');
  await page.getByRole('button', { name: 'Save this area for offline use' }).click();
  await expect.poll(() => readColour(page)).not.toBe(empty);

  const panel = page.getByRole('dialog', { name: 'Download selected area' });
  await panel.getByLabel('Max zoom').fill('5');
  const estimate = panel.locator('#areaEstimate');
  const before = (await estimate.textContent()) ?? '';
  await pullCorner(page, -40, -40);
  // A changed estimate shows that the pull has really resized the box.
  await expect(estimate).not.toHaveText(before);
  await panel.getByRole('button', { name: 'Download Area' }).click();
  await page.getByRole('button', { name: 'Download', exact: true }).click();
  await expect(panel).toBeHidden();
  // A map in motion is halted, so the reference colour comes from a still picture.
  await page.evaluate('_quarlMap.isMoving() && _quarlMap.stop()');
  const green = await readColour(page);

  // A route would go on answering without a network, so it has to be taken away as well.
  await context.unroute(tileService);
  await context.setOffline(true);
  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: /^Offline Maps/ }).click();
  await page.locator('#archiveList').getByRole('button', { name: 'Use' }).click();
  await expectKey(page, /^archive:/);
  await expect.poll(() => readColour(page)).toBe(green);
  await expect
    .poll(() => page.evaluate('JSON.parse(localStorage.quarlith_settings_mirror).baseLayer'))
    .toMatch(/^archive:/);
  // The key without its prefix is the name of the record: 'archive:abc' belongs to 'abc.json'.
  const id = String(await page.evaluate('__quarlBaseKey()')).replace('archive:', '');
  await expect.poll(() => listCopies(page)).toEqual(expect.arrayContaining([`${id}.json`, 'quarlith_settings.json']));
  await page.reload();
  await expectKey(page, /^archive:/);
  await expect.poll(() => readColour(page)).toBe(green);
});
