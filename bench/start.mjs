// How long it is until the map is there, and how long the page doesn't answer meanwhile.
import { median, printRatio, rounds } from './figures.mjs';
import { openPage } from './map.mjs';
import { slowDown } from './phone.mjs';
import { longestTask } from './tasks.mjs';

export async function measureStart(browser, address) {
  const app = await openPage(browser, `${address}/`);
  await app.start();
  // The app adds labels and contours once the first map is complete: the bare page must not wait for them.
  const style = await app.page.evaluate(() => globalThis.firstStyle);
  const bare = await openPage(browser, `${address}/bare.html`, { style });
  const pages = { app, bare };
  const times = { app: [], bare: [] };
  for (const round of rounds(40)) {
    for (const name of round % 2 ? ['bare', 'app'] : ['app', 'bare']) {
      times[name].push(await pages[name].start());
      await pages[name].page.waitForTimeout(1500); // until it is idle, and doesn't hinder the other
    }
  }
  printRatio('First complete map, from navigation', [median(times.app), median(times.bare)], 'bare renderer', 1.1);
  await measureLongestTask(browser, address, app);
  for (const { close } of Object.values(pages)) await close();
}

/** The bare page gets all that the app has on its map in the end. */
async function measureLongestTask(browser, address, app) {
  const bare = await openPage(browser, `${address}/bare.html`, { style: await app.readStyle() });
  const longest = [];
  for (const { page, start } of [app, bare]) {
    await slowDown(page);
    const tasks = [];
    for (const _ of rounds(20)) tasks.push(await longestTask(page, start));
    longest.push(median(tasks));
  }
  console.log(
    `Longest task at start, four times slower: ${longest[0].toFixed(0)} ms (aim: 500), bare renderer ${longest[1].toFixed(0)} ms`,
  );
  await bare.close();
}
