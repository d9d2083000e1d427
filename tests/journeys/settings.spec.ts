import { expect, type Page, test } from '@playwright/test';

async function openSettingsPage(page: Page, name: string): Promise<void> {
  await page.bringToFront(); // the browser hardly draws pages in the background
  await page.locator('#btnMenu').click();
  await page.locator('#drawer').getByRole('button', { name: 'Settings' }).click();
  await page.locator('#smCats .sm-label').getByText(name, { exact: true }).click();
}

test.use({ viewport: { width: 360, height: 600 } });

test('a setting changed right before the page closes is there at the next start', async ({ page }) => {
  await page.goto('/');
  await openSettingsPage(page, 'Coordinates');
  await page.getByLabel('Coordinate format').selectOption('mgrs');
  await page.reload();
  await openSettingsPage(page, 'Coordinates');
  await expect(page.getByLabel('Coordinate format')).toHaveValue('mgrs');
});

test('two open pages keep each other’s settings', async ({ page, context }) => {
  await page.goto('/');
  const other = await context.newPage();
  await other.goto('/');
  await openSettingsPage(page, 'Appearance');
  await page.getByLabel('App theme').selectOption('light');
  await openSettingsPage(other, 'Coordinates');
  await other.getByLabel('Distance units').selectOption('metric');
  const listUnsaved = () => other.evaluate(() => Object.keys(localStorage).filter((key) => key.includes('unsaved')));
  await expect.poll(listUnsaved).toEqual([]);

  await page.reload();
  await expect(page.locator('html')).toHaveAttribute('data-theme', 'light');
  await openSettingsPage(page, 'Coordinates');
  await expect(page.getByLabel('Distance units')).toHaveValue('metric');
});

test.describe('with the service worker', () => {
  test.use({ serviceWorkers: 'allow' });

  test('clearing all data asks first, and then starts with the defaults in every open page', async ({
    page,
    context,
  }) => {
    await page.goto('/');
    const other = await context.newPage();
    await other.goto('/');
    await openSettingsPage(page, 'Appearance');
    await page.getByLabel('App theme').selectOption('light');
    await page.getByRole('button', { name: 'Back' }).click();
    await page.locator('#smCats .sm-label').getByText('Data', { exact: true }).click();
    await page.getByRole('button', { name: 'Clear All' }).click();
    const restarts = Promise.all([page.waitForEvent('load'), other.waitForEvent('load')]);
    await page.getByRole('button', { name: 'Clear everything' }).click();
    await restarts;
    await openSettingsPage(page, 'Appearance');
    await expect(page.getByLabel('App theme')).toHaveValue('system');
  });
});
