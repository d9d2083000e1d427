// How much the app adds to the bare renderer: both pages are measured in turns.
import { median, printRatio, rounds, viewport } from './figures.mjs';

/** Notes when the page's map has first drawn everything, and of what style that was: later the app adds to it. */
function watchFirstMap() {
  let map;
  Object.defineProperty(globalThis, '_quarlMap', {
    get: () => map,
    set: (created) => {
      map = created;
      map.once('idle', () => {
        globalThis.firstMapAt = performance.now();
        globalThis.firstStyle = created.getStyle();
      });
    },
  });
}

const moveAround = (page) => page.evaluate(() => globalThis.moveAround());

/** The style of the page's map, with the images that the app has drawn for it. */
export const readStyle = (page) =>
  page.evaluate(() => {
    const map = globalThis._quarlMap;
    const images = map.listImages().flatMap((id) => {
      const { data: image, pixelRatio } = map.getImage(id);
      return image ? { id, width: image.width, height: image.height, data: [...image.data], pixelRatio } : [];
    });
    return { ...map.getStyle(), metadata: { images } };
  });

/** `move` is what is measured, after `prepare`; both get the page. `script` runs in it before the page's own. */
export async function openPage(
  browser,
  address,
  { size = viewport, prepare = async () => {}, move = moveAround, script = () => {}, style, ...options } = {},
) {
  const context = await browser.newContext({ viewport: size, ...options });
  const page = await context.newPage();
  page.setDefaultTimeout(120_000); // for a busy machine
  let cachedTiles = 0;
  context.on('response', (response) => {
    if (response.fromServiceWorker() && response.ok() && response.url().includes('/tiles/')) cachedTiles++;
  });
  await page.addInitScript(watchFirstMap);
  await page.addInitScript(script);
  await page.addInitScript((appStyle) => Object.assign(globalThis, { appStyle }), style);
  await page.goto(address);
  const waitForMap = () => page.waitForFunction(() => globalThis.firstMapAt);
  await waitForMap();
  await page.evaluate(() => globalThis._quarlMap.jumpTo({ center: [8, 46], zoom: 4 }));
  await page.waitForTimeout(4000); // lets the app store this place and install its service worker
  const devtools = await context.newCDPSession(page);
  // The time of the thread itself: without waiting for a map drawn without a graphics card, or for other programs.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });
  const mainThreadTime = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration').value * 1000;
  };
  const start = async () => {
    await page.reload();
    await waitForMap();
    return page.evaluate(() => globalThis.firstMapAt);
  };
  return {
    page,
    start,
    mainThreadTime,
    async measure() {
      cachedTiles = 0;
      await start();
      await prepare(page);
      await page.waitForTimeout(1500);
      const before = await mainThreadTime();
      const { frames, features } = await move(page);
      if (features === 0) throw new Error(`${address} shows no tiles`);
      return { work: (await mainThreadTime()) - before, frames, cachedTiles };
    },
    readStyle: () => readStyle(page),
    close: () => context.close(),
  };
}

/** The renderer alone, with the style of the app's page. */
export const openBarePage = async (browser, address, app, options) =>
  openPage(browser, `${address}/bare.html`, { style: await app.readStyle(), ...options });

/** Measures the main thread of both pages in turns, for about as many seconds, and closes them. */
export async function comparePages(pages, seconds, label, limit = 1.15, base = 'bare renderer') {
  const results = { app: [], bare: [] };
  for (const round of rounds(seconds)) {
    for (const name of round % 2 ? ['bare', 'app'] : ['app', 'bare']) results[name].push(await pages[name].measure());
  }
  if (results.app.some(({ cachedTiles }) => cachedTiles === 0)) {
    throw new Error("The app's tiles didn't come by way of its service worker");
  }

  const times = [results.app, results.bare].map((list) => median(list.map(({ work }) => work)));
  printRatio(label, times, base, limit);
  const [app, bare] = [results.app, results.bare].map((list) => median(list.map(({ frames }) => frames)));
  console.log(`Frames drawn meanwhile: ${app}, ${base} ${bare}`);
  for (const page of Object.values(pages)) await page.close();
}

export async function measureMap(browser, address) {
  const app = await openPage(browser, `${address}/`);
  const bare = await openBarePage(browser, address, app);
  await comparePages({ app, bare }, 60, 'Main thread, ten seconds of panning and zooming');
}

/** The desktop workspace with the map items beside the map, which is as large as the bare one. */
export async function measureWorkspace(browser, address) {
  const dockItems = async (page) => {
    await page.locator('[data-rail=items]').click();
    const width = await page.locator('#map3d').evaluate((map) => map.clientWidth);
    if (width !== 900) throw new Error(`The map is ${width} pixels wide`);
  };
  const app = await openPage(browser, `${address}/`, { size: { width: 1440, height: 900 }, prepare: dockItems });
  const bare = await openBarePage(browser, address, app, { size: { width: 900, height: 900 } });
  await comparePages({ app, bare }, 60, 'The same in the desktop workspace, with Map Items docked');
}
