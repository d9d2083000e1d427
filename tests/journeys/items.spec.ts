import { expect, type Page, test } from '@playwright/test';

/** Names of the items that the map shows. */
const drawnItems = (page: Page): Promise<string[]> =>
  page.evaluate(`(() => {
    const layers = ['markers3d-pins', 'markers3d-pts', 'lines3d', 'polys3d-fill'].filter((id) => globalThis._quarlMap?.getLayer(id));
    const features = layers.length > 0 ? _quarlMap.queryRenderedFeatures({ layers }) : [];
    return [...new Set(features.map(({ properties }) => properties.name))].sort();
  })()`);

const isSaved = (page: Page, name: string) => page.getByRole('listitem').filter({ hasText: name });

async function chooseTool(page: Page, name: string): Promise<void> {
  await page.locator('#btnAdd').click();
  await page.locator('#addObjMenu').getByRole('button', { name, exact: true }).click();
}

async function addMarker(page: Page, name: string): Promise<void> {
  await chooseTool(page, 'Marker');
  await page.locator('#edName').fill(name);
  await page.locator('#editDialog').getByRole('button', { name: 'Save' }).click();
  await expect(page.locator('#editDialog')).toBeHidden();
}

test('what is drawn is there after a reload without a network, and a deletion can be undone', async ({
  page,
  context,
}) => {
  await page.goto('/');
  await expect.poll(() => page.evaluate('globalThis._quarlMap?.loaded()')).toBe(true);
  await page.evaluate('navigator.serviceWorker.ready.then(() => true)');
  await addMarker(page, 'Base camp');

  await chooseTool(page, 'Line');
  await expect(page.locator('#drawingStatus')).toContainText('Click to add points');
  await expect(page.locator('#addObjMenu')).toBeHidden();
  for (const [x, y] of [
    [450, 120],
    [550, 160],
    [620, 130],
  ]) {
    await page.mouse.click(x, y);
  }
  await expect(page.locator('#drawingStatus')).toContainText('3 points');
  await page.getByRole('button', { name: 'Done' }).click();
  await page.locator('#edName').fill('Ridge');
  await page.locator('#editDialog').getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => drawnItems(page)).toEqual(['Base camp', 'Ridge']);

  await context.setOffline(true);
  await page.reload();
  await expect.poll(() => drawnItems(page)).toEqual(['Base camp', 'Ridge']);

  await page.locator('#btnObjects').click();
  await isSaved(page, 'Ridge').getByRole('button', { name: 'More options' }).click();
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  await expect.poll(() => drawnItems(page)).toEqual(['Base camp']);
  await page.locator('#qUndoSnack').getByRole('button', { name: 'Undo' }).click();
  await expect.poll(() => drawnItems(page)).toEqual(['Base camp', 'Ridge']);
});

test('items made in two open pages are all there in both', async ({ page, context }) => {
  const other = await context.newPage();
  for (const each of [page, other]) {
    await each.goto('/');
    await expect.poll(() => each.evaluate('globalThis._quarlMap?.loaded()')).toBe(true);
  }
  await addMarker(page, 'North team');
  await addMarker(other, 'South team');
  for (const each of [page, other]) {
    await each.locator('#btnObjects').click();
    for (const name of ['North team', 'South team']) await expect(isSaved(each, name)).toBeVisible();
  }
});
