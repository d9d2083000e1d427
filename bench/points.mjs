// How fast the map follows a pan among the stored points of one style.
import { measureInTurns, median, printRatio, viewport } from './figures.mjs';

export async function measurePoints(browser, address) {
  const page = await browser.newPage({ viewport });
  page.setDefaultTimeout(120_000); // for a busy machine
  await page.goto(address);
  await page.waitForFunction(() => globalThis.pointsBench && globalThis._quarlMap?.loaded());
  await page.waitForTimeout(4000); // lets the app install its service worker
  await page.evaluate(() => globalThis.pointsBench.fill());
  const times = await measureInTurns(['app', 'renderer'], 15, (by, round) =>
    page.evaluate(([by, round]) => globalThis.pointsBench.pan(by, round), [by, round]),
  );
  const base = 'those in view given to the renderer';
  printRatio('Six short pans among 50,000 points', times.map(median), base, 1.5);
  await page.close();
}
