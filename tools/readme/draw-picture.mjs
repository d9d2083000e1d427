/** Takes the picture of the README: the built app, as `npm start` serves it, with a map of an invented place. */
import { fileURLToPath } from 'node:url';
import { chromium } from '@playwright/test';
import { chromiumPath, localhostOnly } from '../../scripts/chromium.mjs';
import { serveTopographicTiles } from './topographic-tiles.mjs';

const address = process.argv[2] ?? 'http://localhost:4800';
const picture = fileURLToPath(new URL('../../docs/quarlith.png', import.meta.url));
const place = { lat: 46.6215, lng: 10.1035 };

const browser = await chromium.launch({
  executablePath: chromiumPath(),
  args: [localhostOnly],
});
const context = await browser.newContext({
  viewport: { width: 390, height: 780 },
  deviceScaleFactor: 2,
  serviceWorkers: 'block',
});
const closeTiles = await serveTopographicTiles(context);
await context.addInitScript(
  (settings) => {
    localStorage.quarlith_settings_mirror ??= JSON.stringify(settings);
  },
  { baseLayer: 'topo', mapCenter: place, mapZoom: 13, theme: 'light', showCrosshair: false },
);
const page = await context.newPage();
await page.goto(address);

const isDrawn = () => page.waitForFunction(() => globalThis._quarlMap?.loaded() && !globalThis._quarlMap.isMoving());
const takeScreenshot = async () => {
  await isDrawn();
  await page.waitForTimeout(1500); // until panels and tiles have faded in
  return (await page.screenshot()).toString('base64');
};

/** Without Playwright's wait for a still page, which a map drawn without a graphics card may never be. */
const press = (control) => control.dispatchEvent('click');

/** `way` is in pixels of the window. */
async function drawItem(tool, name, way) {
  await press(page.locator('#btnAdd'));
  await press(page.locator('#addObjMenu').getByRole('button', { name: tool, exact: true }));
  for (const [x, y] of way) {
    await page.mouse.click(x, y);
    await page.waitForTimeout(400); // two quick clicks would be a double click
  }
  if (way.length > 0) await press(page.getByRole('button', { name: 'Done' }));
  await page.locator('#edName').fill(name);
  await press(page.locator('#editDialog').getByRole('button', { name: 'Save' }));
  await page.locator('#editDialog').waitFor({ state: 'hidden' });
  await page.waitForTimeout(500);
}

/** Markers are made at the middle of the map. */
async function markPlace(name, x, y) {
  await page.evaluate(([dx, dy]) => globalThis._quarlMap.panBy([dx, dy], { animate: false }), [x - 195, y - 390]);
  await drawItem('Marker', name, []);
  await page.evaluate(([lng, lat]) => globalThis._quarlMap.jumpTo({ center: [lng, lat] }), [place.lng, place.lat]);
}

await isDrawn();
await page.waitForTimeout(1500);
await drawItem('Polygon', 'Sector 2', [
  [70, 250],
  [215, 225],
  [250, 350],
  [110, 400],
]);
await drawItem('Line', 'Approach', [
  [60, 560],
  [120, 500],
  [190, 460],
  [235, 395],
]);
await markPlace('Base camp', 70, 575);
await markPlace('Last seen', 165, 300);

const views = [await takeScreenshot()];
await press(page.locator('#bottomNav [data-click="openObjPanel"]'));
views.push(await takeScreenshot());
await page.keyboard.press('Escape');
await page.evaluate('setNightMode("red")');
views.push(await takeScreenshot());

const sheet = await browser.newPage({ viewport: { width: 1180, height: 740 } });
const phones = views.map((view) => `<img src="data:image/png;base64,${view}">`).join('');
await sheet.setContent(`<style>
  body { display: flex; justify-content: space-around; align-items: center; height: 740px; margin: 0; background: #10201b }
  img { height: 690px; border-radius: 28px; outline: 4px solid #2b3f38 }
</style>${phones}`);
await sheet.screenshot({ path: picture });
await browser.close();
await closeTiles();
