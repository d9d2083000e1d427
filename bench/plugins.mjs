// What plugins cost: one that draws, and those that wait.
import { measureInTurns, median, printRatio, viewport } from './figures.mjs';
import { comparePages, openTwoPages } from './map.mjs';

export async function measurePluginPoints(browser, address) {
  const page = await browser.newPage({ viewport });
  page.setDefaultTimeout(120_000); // for a busy machine
  await page.goto(address);
  await page.waitForFunction(() => globalThis.pluginBench && globalThis._quarlMap?.loaded());
  await page.waitForTimeout(4000); // lets the app install its service worker
  const times = await measureInTurns(['plugin', 'engine'], 15, (by, round) =>
    page.evaluate(([by, round]) => globalThis.pluginBench.timePoints(by, round), [by, round]),
  );
  const base = 'bare engine and renderer';
  printRatio('5,000 points of a plugin are on the map', times.map(median), base, 1.5);
  await page.close();
}

export async function measureIdlePlugins(browser, address) {
  const waitForPlugins = (page) =>
    page.waitForFunction(async () => (await globalThis.pluginBench.countRunning()) === 10);
  const [app, bare] = await openTwoPages(browser, address, { prepare: waitForPlugins });
  await app.page.evaluate(() => globalThis.pluginBench.installIdle());
  await comparePages({ app, bare }, 30, 'Main thread, the same panning with ten idle plugins', 1.05, 'without plugins');
}
