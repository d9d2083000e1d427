/** What several journeys do on their way. */
import { expect, type Locator, type Page, type Route } from '@playwright/test';

/** One red pixel, which the map stretches over each tile. */
export const redTile = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==',
  'base64',
);

/** As a tile service does, which pages of any origin may read. */
export const answerWithTile = (route: Route, body: Buffer): Promise<void> =>
  route.fulfill({ body, contentType: 'image/png', headers: { 'Access-Control-Allow-Origin': '*' } });

export const waitForMap = (page: Page): Promise<void> =>
  expect.poll(() => page.evaluate('globalThis._quarlMap?.loaded() ?? false')).toBe(true);

export async function openApp(page: Page): Promise<void> {
  await page.goto('/');
  await waitForMap(page);
}

/** Leaves the panel of the layers open. */
export async function chooseBasemap(page: Page, name: string, key: string): Promise<void> {
  await page.locator('#btnLayers').click();
  await page.getByTitle('Change base layer').click();
  await page.getByRole('option', { name, exact: true }).click();
  await expect.poll(() => page.evaluate('__quarlBaseKey()')).toBe(key);
}

/** Chooses in a sheet that leaves the map free then: while it slides away, it takes taps that are meant for the map. */
export async function chooseInSheet(sheet: Locator, name: string): Promise<void> {
  await sheet.getByRole('button', { name, exact: true }).click();
  await expect(sheet).toBeHidden();
}

export async function chooseTool(page: Page, name: string): Promise<void> {
  await page.locator('#btnAdd').click();
  await chooseInSheet(page.locator('#addObjMenu'), name);
}

/** Doesn't wait until the dialog has closed. */
export async function saveItem(page: Page, name: string): Promise<void> {
  await page.locator('#edName').fill(name);
  await page.locator('#editDialog').getByRole('button', { name: 'Save' }).click();
}

export async function addMarker(page: Page, name: string): Promise<void> {
  await chooseTool(page, 'Marker');
  await saveItem(page, name);
  await expect(page.locator('#editDialog')).toBeHidden();
}
