// How fast the map follows a pan among the stored points of one style.
import { median, printRatio, rounds, viewport } from './figures.mjs';

export async function measurePoints(browser, address) {
  const page = await browser.newPage({ viewport });
  page.setDefaultTimeout(120_000); // for a busy machine
  await page.goto(address);
  await page.waitForFunction(() => globalThis.pointsBench && globalThis._quarlMap?.loaded());
  await page.waitForTimeout(4000); // lets the app install its service worker
  await page.evaluate(() => globalThis.pointsBench.fill());
  const times = { app: [], renderer: [] };
  for (const round of rounds(15)) {
    for (const by of round % 2 ? ['renderer', 'app'] : ['app', 'renderer']) {
      times[by].push(await page.evaluate(([by, round]) => globalThis.pointsBench.pan(by, round), [by, round]));
    }
  }
  const base = 'those in view given to the renderer';
  printRatio('Six short pans among 50,000 points', [median(times.app), median(times.renderer)], base, 1.5);
  await page.close();
}
