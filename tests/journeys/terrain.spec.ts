/*
 * Checks that saved elevation is enough to shade steep ground offline. The elevation service is
 * answered with a drawn tile while the terrain is saved; then that answer and the network are both
 * taken away, so the slope layer can draw only from what was saved. A small patch of the screen is
 * compared in three states: without the layer, with it, and after a reload. The patch must change
 * at the first step and stay the same at the second.
 */
import { type BrowserContext, expect, type Page, test } from '@playwright/test';
import { answerWithTile, openApp, waitForMap } from './steps';

test.use({ serviceWorkers: 'allow' });

const elevationService = 'https://tiles.mapterhorn.com/**/*.webp';

/** Every tile rises towards the east by 40° at zoom 10, and falls back after each 16 pixels. */
async function serveSlopes(page: Page, context: BrowserContext): Promise<void> {
  const picture = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 64, height: 64 });
    const context = canvas.getContext('2d') as CanvasRenderingContext2D;
    for (let column = 0; column < 64; column++) {
      // Red times 256 plus green, less 32768, is the height in metres. Column 3 has 32768 + 1050 =
      // 33818, so red 132 and green 26. Column 15 reaches 5250 m and column 16 is at 0 again. At
      // 46.5° north a zoom 10 tile is about 27 km wide, a column about 420 m, and 350 m more per
      // column makes about 40°.
      const height = 32768 + (column % 16) * 350;
      context.fillStyle = `rgb(${height >> 8}, ${height & 255}, 0)`;
      context.fillRect(column, 0, 1, 64);
    }
    return canvas.toDataURL().split(',')[1];
  });
  await context.route(elevationService, (route) => answerWithTile(route, Buffer.from(picture, 'base64')));
}

/** Beside the crosshair and the panels, once nothing fades in any more. */
async function readMap(page: Page): Promise<string> {
  let shown = '';
  // Settled means that two pictures in a row are equal: the one from this try and the one kept
  // from the try before.
  const hasSettled = async () => {
    await waitForMap(page);
    const before = shown;
    const picture = await page.screenshot({ clip: { x: 560, y: 200, width: 2, height: 2 } });
    shown = picture.toString('base64');
    return shown === before;
  };
  await expect.poll(hasSettled).toBe(true);
  return shown;
}

test('saved elevation shows the steep ground without a network, also after a reload', async ({ page, context }) => {
  await openApp(page);
  // The void keeps the map object, which jumpTo returns, from being sent back to the test.
  await page.evaluate('void _quarlMap.jumpTo({ center: [8, 46.5], zoom: 11 })');
  await serveSlopes(page, context);
  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: /^Offline Maps/ }).click();
  await page.locator('#saveTerrainBtn').click();
  await page.getByRole('button', { name: 'Save terrain', exact: true }).click();
  await expect(page.locator('#archiveList')).toContainText('Terrain DEM');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');

  await context.unroute(elevationService);
  await context.setOffline(true);
  const bare = await readMap(page);
  await page.locator('#btnLayers').click();
  await page.locator('#layersPanel').getByRole('switch', { name: 'Slope Angle' }).click();
  await page.keyboard.press('Escape');
  await expect(page.locator('#mapLegend')).toContainText('35–45°');
  // The first picture that differs may still be on its way to the final one, so the patch is read
  // again below for the comparison after the reload.
  await expect.poll(() => readMap(page)).not.toBe(bare);
  const steep = await readMap(page);

  await page.reload();
  await expect(page.locator('#mapLegend')).toContainText('35–45°');
  await expect.poll(() => readMap(page)).toBe(steep);
});
