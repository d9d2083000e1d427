import { expect, test } from '@playwright/test';
import { openApp } from './steps';

test.use({ serviceWorkers: 'allow' });

const hut = { display_name: 'Bäregg, Grindelwald, Bern', lat: '46.5936', lon: '8.0523' };

test('a place is found by name, saved as a marker, and found again without a network', async ({ page, context }) => {
  await context.route('**/search?*', (route) =>
    route.fulfill({ json: [hut], headers: { 'Access-Control-Allow-Origin': '*' } }),
  );
  await openApp(page);
  await page.locator('#btnSearch').click();
  await expect(page.locator('#searchInput')).toBeFocused();
  await page.keyboard.type('Bäregg');
  await page.locator('#searchResults').getByRole('button', { name: 'Save as marker' }).click();
  await expect(page.locator('#edName')).toHaveValue('Bäregg, Grindelwald');
  await page.locator('#editDialog').getByRole('button', { name: 'Save' }).click();

  await page.locator('#btnObjects').click();
  await page.locator('.obj-menu-btn').last().click();
  await page.getByRole('menuitem', { name: 'Directions' }).click();
  await expect(page.locator('#qChooserBackdrop')).toContainText('46.593600, 8.052300');
  await page.keyboard.press('Escape');

  await context.setOffline(true);
  await context.unrouteAll();
  await page.locator('#btnSearch').click();
  await page.locator('#searchInput').fill('Eiger');
  await page.keyboard.press('Enter');
  await expect(page.locator('#searchResults')).toHaveText('Search unavailable offline');
  await page.locator('#searchInput').fill('');
  await page.locator('#searchResults').getByRole('button', { name: hut.display_name }).click();
  await expect(page.locator('#searchOverlay')).toBeHidden();
  await expect(page.locator('#coordBox')).toContainText('46.59360');
});

test('what was packed without a network is ticked after a reload', async ({ page, context }) => {
  await openApp(page);
  await page.evaluate('navigator.serviceWorker.ready.then(() => true)');
  await context.setOffline(true);
  await page.locator('#btnMenu').click();
  await page.getByRole('button', { name: 'Gear / Pack List' }).click();
  for (const name of ['Tent', 'Stove']) {
    await page.getByRole('button', { name: 'Add gear item' }).click();
    await page.locator('#gearName').fill(name);
    await page.keyboard.press('Enter');
  }
  await page.getByRole('checkbox', { name: 'Tent' }).check();
  await page.reload();
  await page.locator('#btnMenu').click();
  await page.getByRole('button', { name: 'Gear / Pack List' }).click();
  await expect(page.getByRole('checkbox', { name: 'Tent' })).toBeChecked();
  await expect(page.getByRole('checkbox', { name: 'Stove' })).not.toBeChecked();
});
