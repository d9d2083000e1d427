/** What helps a user who is stuck, and those who help. */
import { expect, test } from '@playwright/test';

test('without a map, the help answers, and the diagnostics are copied as one text that says why', async ({
  page,
  context,
}) => {
  await context.grantPermissions(['clipboard-read', 'clipboard-write']);
  await page.addInitScript(() => {
    HTMLCanvasElement.prototype.getContext = () => null; // a device without graphics
  });
  await page.goto('/');
  await page.locator('#btnMenu').click();
  await page.getByRole('button', { name: 'Help & FAQ' }).click();
  await page.getByLabel('Search help').fill('blank');
  await page.getByRole('button', { name: "The map is blank, gray, or won't load" }).click();
  await expect(page.locator('#helpPanel')).toContainText('a coarse map of the world that comes with the app');
  await page.locator('#helpPanel').getByRole('button', { name: 'Back' }).click();

  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: /^Version/ }).click();
  await page.getByRole('button', { name: /^App diagnostics/ }).click();
  await page.getByRole('button', { name: 'Copy diagnostics' }).click();
  await expect(page.getByRole('button', { name: 'Diagnostics copied' })).toBeVisible();
  const report = await page.evaluate(() => navigator.clipboard.readText());
  for (const part of ['version ', 'OPFS maps ', 'permissions', '[map-start]']) expect(report).toContain(part);
});
