// How much the app adds to the bare renderer: both pages are measured in turns.
import { median, printRatio, viewport } from './figures.mjs';

const rounds = 10;

/** Notes when the page's map has first drawn everything. */
function watchFirstMap() {
  let map;
  Object.defineProperty(globalThis, '_quarlMap', {
    get: () => map,
    set: (created) => {
      map = created;
      map.once('idle', () => {
        globalThis.firstMapAt = performance.now();
      });
    },
  });
}

/** Ten seconds of panning and zooming, the same on both pages. */
async function moveAround() {
  const map = globalThis._quarlMap;
  const stops = [
    [12, 50, 4.6],
    [2, 44, 3.4],
    [25, 40, 5],
    [-3, 54, 4],
    [8, 46, 4],
  ];
  for (const [lng, lat, zoom] of stops) {
    // The renderer's own operation, which the app's map replaces with one that takes a latitude first.
    map.easeTo({ center: [lng, lat], zoom, duration: 2000, easing: (t) => t });
    await new Promise((resolve) => map.once('moveend', resolve));
  }
}

async function openPage(browser, address) {
  const context = await browser.newContext({ viewport });
  const page = await context.newPage();
  await page.addInitScript(watchFirstMap);
  await page.goto(address);
  const waitForMap = () => page.waitForFunction(() => globalThis.firstMapAt);
  await waitForMap();
  await page.evaluate(() => globalThis._quarlMap.jumpTo({ center: [8, 46], zoom: 4 }));
  await page.waitForTimeout(4000); // lets the app store this place and install its service worker
  const devtools = await context.newCDPSession(page);
  await devtools.send('Performance.enable');
  const mainThreadTime = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration').value * 1000;
  };
  return {
    async measure() {
      await page.reload();
      await waitForMap();
      const start = await page.evaluate(() => globalThis.firstMapAt);
      await page.waitForTimeout(1500);
      const before = await mainThreadTime();
      await page.evaluate(moveAround);
      return { start, work: (await mainThreadTime()) - before };
    },
    close: () => context.close(),
  };
}

const labels = {
  start: 'First complete map, from navigation',
  work: 'Main thread, ten seconds of panning and zooming',
};
const limits = { start: 1.25, work: 1.15 };

export async function measureMap(browser, address) {
  const pages = {
    app: await openPage(browser, `${address}/`),
    bare: await openPage(browser, `${address}/bench/bare.html`),
  };
  const results = { app: [], bare: [] };
  for (let round = 0; round < rounds; round++) {
    for (const name of round % 2 ? ['bare', 'app'] : ['app', 'bare']) results[name].push(await pages[name].measure());
  }

  for (const [key, label] of Object.entries(labels)) {
    const times = [results.app, results.bare].map((list) => median(list.map((result) => result[key])));
    printRatio(label, times, 'bare renderer', limits[key]);
  }
  for (const page of Object.values(pages)) await page.close();
}
