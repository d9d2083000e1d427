// How fast the app shades the terrain: new tiles until they are on the map.
import { median, printRatio, rounds, viewport } from './figures.mjs';
import { comparePages, openTwoPages } from './map.mjs';

export async function measureShading(browser, address) {
  const page = await browser.newPage({ viewport });
  page.setDefaultTimeout(120_000); // for a busy machine
  await page.goto(address);
  await page.waitForFunction(() => globalThis.terrainBench && globalThis._quarlMap?.loaded());
  await page.waitForTimeout(4000); // lets the app install its service worker
  const times = { slope: [], sun: [], recode: [] };
  for (const _ of rounds(25)) {
    times.slope.push(await page.evaluate(() => globalThis.terrainBench.shade('slopeAngle')));
    times.recode.push(await page.evaluate(() => globalThis.terrainBench.recode()));
    times.sun.push(await page.evaluate(() => globalThis.terrainBench.shade('sunShade')));
  }
  const base = 'their pictures decoded and encoded';
  printRatio('40 new slope tiles', [median(times.slope), median(times.recode)], base, 1.5);
  printRatio('40 new sun tiles', [median(times.sun), median(times.recode)], base, 2.5);
  await page.close();
}

/** Both pages are the app: one shades the slopes, the other shows pictures that are ready. */
export async function measureShadedMap(browser, address) {
  const showing = (overlay) => ({
    prepare: (page) => page.evaluate((overlay) => globalThis.terrainBench[overlay](), overlay),
  });
  const [app, bare] = await openTwoPages(browser, address, showing('showSlopes'), showing('showPictures'));
  await comparePages({ app, bare }, 40, 'Panning with slope angle on', 1.5, 'a ready-made overlay');
}
