// How long it is until the map is there, and how long the page doesn't answer meanwhile.
import { measureInTurns, median, printRatio } from './figures.mjs';
import { openPage } from './map.mjs';
import { slowDown } from './phone.mjs';
import { longestTask } from './tasks.mjs';

/**
 * The medians of what `measure` answers for each page, in turns. Each start begins on an empty page, and the other page is
 * empty meanwhile: an app that still loads its features would hold up the next start.
 */
async function compareStarts(pages, seconds, measure) {
  const leave = ({ page }) => page.goto('about:blank').then(() => page.waitForTimeout(400));
  await Promise.all(pages.map(leave));
  const results = await measureInTurns(pages, seconds, async (page) => {
    const result = await measure(page);
    await leave(page);
    return result;
  });
  return results.map(median);
}

export async function measureStart(browser, address) {
  const app = await openPage(browser, `${address}/`, { script: () => Object.assign(globalThis, { isAlone: true }) });
  // The app adds labels and contours once the first map is complete: the bare page must not wait for them.
  const style = await app.page.evaluate(() => globalThis.firstStyle);
  const pages = [app, await openPage(browser, `${address}/bare.html`, { style })];
  for (const { start } of pages) await start(); // the browser keeps the code of a script that it has run twice

  const times = await compareStarts(pages, 60, ({ start }) => start());
  printRatio('First complete map, from navigation', times, 'bare renderer', 1.1);

  for (const { page } of pages) await slowDown(page);
  const longest = await compareStarts(pages, 60, ({ page, start }) => longestTask(page, start));
  const [own, bare] = longest.map((time) => time.toFixed(0));
  console.log(`Longest task at start, four times slower: ${own} ms (aim: 500), bare renderer ${bare} ms`);
  for (const { close } of pages) await close();
}
