// How the app bears 10,000 map items: 6,000 markers, 3,000 lines of 50 points and 1,000 areas.
import { measureInTurns, medianOf, printRatio, rounds, viewport } from './figures.mjs';
import { listTasks } from './tasks.mjs';

const itemCount = 10_000;
const settings = { mapCenter: { lat: 46.5, lng: 8 }, mapZoom: 9 };

/** Each page has a storage of its own. */
async function openPage(browser, address) {
  const context = await browser.newContext({ viewport });
  const page = await context.newPage();
  page.setDefaultTimeout(120_000); // for a busy machine
  await page.addInitScript((stored) => {
    localStorage.quarlith_settings_mirror ??= stored;
  }, JSON.stringify(settings));
  await page.goto(address);
  await readStart(page, 0);
  await page.waitForTimeout(4000); // lets the app install its service worker
  return page;
}

/** How long start-up took, and how long it was until the map showed the items. */
async function readStart(page, count) {
  const times = await page.waitForFunction((count) => {
    const ready = globalThis.quarlBench?.startTime(count);
    return ready && { ready, shown: performance.now() };
  }, count);
  return times.jsonValue();
}

async function measureStarts(filled, empty) {
  const [without, withItems] = await measureInTurns([empty, filled], 25, async (page) => {
    await page.reload();
    const times = await readStart(page, page === filled ? itemCount : 0);
    await page.waitForTimeout(1500);
    return times;
  });
  printRatio('Start', [medianOf(withItems, 'ready'), medianOf(without, 'ready')], 'without items', 1.5);
  console.log(`The items are on the map after ${medianOf(withItems, 'shown').toFixed(0)} ms`);
}

async function timeEdits(page, type) {
  const times = [];
  for (const round of rounds(8)) {
    times.push(await page.evaluate(([type, round]) => globalThis.quarlBench.edit(type, round), [type, round]));
  }
  return [medianOf(times, 'app'), medianOf(times, 'renderer')];
}

const lookAt = (page, center) => page.evaluate((center) => void globalThis._quarlMap.jumpTo({ center }), center);

/** Out of sight: the map is drawn anew for an item near the view, which without a graphics card holds up the save. */
async function measureDeletions(page) {
  await lookAt(page, { lat: 46.5, lng: 30 });
  const [last, first] = await measureInTurns(['last', 'first'], 12, async (place) => {
    await page.waitForTimeout(1500); // the second copy of the one before is written
    return page.evaluate((place) => globalThis.quarlBench.deleteItem(place), place);
  });
  printRatio(
    'The first item is deleted and stored',
    [medianOf(first, 'time'), medianOf(last, 'time')],
    'the last',
    1.1,
  );
  const written = (deletions) => (medianOf(deletions, 'written') / 1000).toFixed(0);
  console.log(`That writes ${written(first)} kB, and ${written(last)} kB`);
  await lookAt(page, settings.mapCenter);
}

async function listLongTasks(page, act) {
  await page.waitForTimeout(3000);
  return (await listTasks(page, act)).filter((time) => time > 50);
}

const printLongTasks = (label, tasks) =>
  console.log(
    `${label}: ${tasks.length} tasks of over 50 ms (aim: 0)${tasks.length ? `, the longest ${Math.max(...tasks).toFixed(0)} ms` : ''}`,
  );

export async function measureItems(browser, address) {
  const [empty, page] = await Promise.all([openPage(browser, address), openPage(browser, address)]);
  await page.evaluate(() => globalThis.quarlBench.fill());
  await measureStarts(page, empty);
  await empty.context().close();

  for (const type of ['marker', 'line', 'polygon']) {
    printRatio(`Edited ${type} on the map`, await timeEdits(page, type), 'renderer alone', 1.1);
  }
  await measureDeletions(page);
  printLongTasks('Opening the list', await listLongTasks(page, () => page.locator('#btnObjects').click()));
  const filter = () => page.locator('#objFilter').pressSequentially('trail 12', { delay: 150 });
  printLongTasks('Filtering the list', await listLongTasks(page, filter));
  await page.locator('#objPanel [data-click="closeObjPanel"]').click();
  printLongTasks(
    'Adding 2,000 points',
    await listLongTasks(page, () => page.evaluate(() => globalThis.quarlBench.importPoints())),
  );
  await page.context().close();
}
