// What a day in the field costs on a phone that is four times slower.
import { measureInTurns, median, pace, printFrames, printRatio, viewport } from './figures.mjs';
import { replaceDevice } from './follow.mjs';
import { longestTask } from './tasks.mjs';

const frameTime = 16; // ms
const steps = 10; // in which the renderer's worker answers
const rest = 480; // ms of the page's clock, in which labels fade

export async function slowDown(page) {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
}

async function openApp(browser, address, options = {}) {
  const context = await browser.newContext({ viewport, ...options });
  const page = await context.newPage();
  page.setDefaultTimeout(120_000); // for a busy machine
  await page.addInitScript(replaceDevice);
  await page.goto(address);
  await page.waitForFunction(() => globalThis.quarlBench && globalThis._quarlMap?.loaded());
  await page.waitForTimeout(4000); // lets the app load its features and install its service worker
  return page;
}

/** How often the map is drawn for a user who walks on while the map stands still. */
export async function measurePositions(browser, address) {
  const positions = pace.isHurried ? 10 : 60;
  const page = await openApp(browser, address, { permissions: ['geolocation'] });
  await page.evaluate(() => globalThis._quarlMap.jumpTo({ center: [8, 46], zoom: 4 }));
  await page.locator('#locateBtn').click();
  await page.locator('#locateBtn.gps-locked[aria-busy=false]').waitFor();
  await page.waitForTimeout(2000);
  await page.mouse.move(320, 150);
  await page.mouse.down();
  await page.mouse.move(380, 180, { steps: 5 });
  await page.mouse.up(); // a moved map no longer follows
  await page.locator('#locateBtn:not(.gps-locked)').waitFor();
  await page.evaluate(() => {
    const map = globalThis._quarlMap;
    const point = (longitude) => ({ type: 'Point', coordinates: [longitude, 46] });
    map.addSource('plain', { type: 'geojson', data: point(8) });
    map.addLayer({ id: 'plain', type: 'circle', source: 'plain' });
    globalThis.drawn = 0;
    map.on('render', () => globalThis.drawn++);
    globalThis.moveCircle = (longitude) => map.getSource('plain').setData(point(longitude));
  });
  await page.waitForTimeout(2000);
  await slowDown(page);
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  const countFrames = async (move) => {
    await page.evaluate(() => {
      globalThis.drawn = 0;
    });
    for (let count = 1; count <= positions; count++) {
      await page.evaluate(([move, longitude]) => globalThis[move](longitude), [move, 8 + count / 50]);
      for (let step = 0; step < steps; step++) await page.clock.runFor(frameTime);
      await page.clock.runFor(rest);
    }
    return page.evaluate(() => globalThis.drawn);
  };
  const frames = [await countFrames('walkTo'), await countFrames('moveCircle')];
  printFrames(`The map for ${positions} positions`, frames, 'for a circle that moves', 1.5);
  await page.context().close();
}

/** Until the list can be used, with 10,000 items and without any. */
export async function measureItemsPanel(browser, address) {
  const pages = await Promise.all([openApp(browser, address), openApp(browser, address)]);
  await pages[0].evaluate(() => globalThis.quarlBench.fill());
  // For so long after its start, the app draws the map and tidies up by itself.
  for (const page of pages) await page.waitForFunction(() => performance.now() > 21_000);
  for (const page of pages) await slowDown(page);
  const tasks = await measureInTurns(pages, 50, async (page) => {
    const task = await longestTask(page, () => page.locator('#btnObjects').click(), 1000);
    await page.locator('#objPanel [data-click="closeObjPanel"]').click();
    await page.waitForTimeout(500);
    return task;
  });
  printRatio('Longest task when Map Items opens with 10,000 items', tasks.map(median), 'without items', 1.5);
  for (const page of pages) await page.context().close();
}
