// What a team on the map costs while it moves, beside the renderer's own markers, which stay where they are.
import { comparePages, openBarePage, openPage } from './map.mjs';

async function showPeople(page) {
  await page.evaluate(() => globalThis.showPeople());
  await page.waitForFunction(() => document.querySelector('.maplibregl-marker'));
}

export async function measurePeople(browser, address) {
  const app = await openPage(browser, `${address}/`, { prepare: showPeople });
  const bare = await openBarePage(browser, address, app, { prepare: showPeople });
  const label = 'Main thread, the same panning with 300 people who report every 4 s';
  await comparePages({ app, bare }, 40, label, 1.25, '300 plain markers');
}
