import { type BrowserContext, expect, type Page, test } from '@playwright/test';
import { answerWithTile, chooseBasemap, waitForMap } from './steps';

test.use({ serviceWorkers: 'allow' });

/** One green pixel, which the map stretches over each tile. */
const greenTile = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGMQWRAFAAHaAQ/hm5FXAAAAAElFTkSuQmCC',
  'base64',
);
const tileService = 'https://*.tile.openstreetmap.org/**';

const serveTiles = (context: BrowserContext) => context.route(tileService, (route) => answerWithTile(route, greenTile));

const expectKey = (page: Page, key: RegExp) => expect.poll(() => page.evaluate('__quarlBaseKey()')).toMatch(key);

/** What the map shows near its middle, beside the crosshair and the panels. */
async function readColour(page: Page): Promise<string> {
  await waitForMap(page);
  const picture = await page.screenshot({ clip: { x: 560, y: 200, width: 2, height: 2 } });
  return picture.toString('base64');
}

async function pullCorner(page: Page, x: number, y: number): Promise<void> {
  const corner = await page.locator('.area-handle-se').boundingBox();
  if (!corner) throw new Error('the box has no corner');
  await page.mouse.move(corner.x + 7, corner.y + 7);
  await page.mouse.down();
  await page.mouse.move(corner.x + x, corner.y + y, { steps: 5 });
  await page.mouse.up();
}

test('an area framed on the map is downloaded, and is the map when the network is gone', async ({ page, context }) => {
  await serveTiles(context);
  await page.goto('/');
  const empty = await readColour(page);
  await chooseBasemap(page, 'OpenStreetMap', 'osm');
  await page.getByRole('button', { name: 'Save this area for offline use' }).click();
  await expect.poll(() => readColour(page)).not.toBe(empty);

  const panel = page.getByRole('dialog', { name: 'Download selected area' });
  await panel.getByLabel('Max zoom').fill('5');
  const estimate = panel.locator('#areaEstimate');
  const before = (await estimate.textContent()) ?? '';
  await pullCorner(page, -40, -40);
  await expect(estimate).not.toHaveText(before);
  await panel.getByRole('button', { name: 'Download Area' }).click();
  await page.getByRole('button', { name: 'Download', exact: true }).click();
  await expect(panel).toBeHidden();
  await page.evaluate('_quarlMap.isMoving() && _quarlMap.stop()');
  const green = await readColour(page);

  await context.unroute(tileService);
  await context.setOffline(true);
  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: /^Offline Maps/ }).click();
  await page.locator('#archiveList').getByRole('button', { name: 'Use' }).click();
  await expectKey(page, /^archive:/);
  await expect.poll(() => readColour(page)).toBe(green);
  await expect
    .poll(() => page.evaluate('JSON.parse(localStorage.quarlith_settings_mirror).baseLayer'))
    .toMatch(/^archive:/);
  await page.reload();
  await expectKey(page, /^archive:/);
  await expect.poll(() => readColour(page)).toBe(green);
});
