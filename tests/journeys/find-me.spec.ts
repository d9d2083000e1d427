/*
 * Follows the locate button of a phone-sized page through a user's first start, with a position
 * that the test sets. One test grants the location and checks where the map looks while the user
 * walks, drags and reloads. The other takes the permission away and checks the way out.
 */
import { expect, test } from '@playwright/test';

/**
 * Gives longitude, latitude and zoom as one text, such as 8.000,46.500,15. Before the map exists
 * it gives an empty text, so a poll tries again instead of failing.
 */
const readView =
  'globalThis._quarlMap ? [..._quarlMap.getCenter().toArray().map((n) => n.toFixed(3)), _quarlMap.getZoom()].join() : ""';

// Empty storage makes the user a new one.
test.use({
  storageState: { cookies: [], origins: [] },
  geolocation: { latitude: 46.5, longitude: 8, accuracy: 8 },
  permissions: ['geolocation'],
  viewport: { width: 390, height: 844 },
});

test('a new user finds their place, is followed while walking, and goes on there next time', async ({
  page,
  context,
}) => {
  await page.goto('/');
  await page.locator('#locPrompt').getByRole('button', { name: 'Center on my location' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect.poll(() => page.evaluate(readView)).toBe('8.000,46.500,15');
  await context.setGeolocation({ latitude: 46.51, longitude: 8.02, accuracy: 8 });
  await expect.poll(() => page.evaluate(readView)).toBe('8.020,46.510,15');

  await page.getByRole('button', { name: 'Tap for heading-up mode' }).click();
  await page.mouse.move(100, 400);
  // At once: a press that rests for half a second hides the controls.
  await Promise.all([page.mouse.down(), page.mouse.move(200, 500, { steps: 4 })]);
  await page.mouse.up();
  await expect(page.getByRole('button', { name: 'Tap to re-center' })).toBeVisible();

  // Waits until a map centre is stored, as an earlier reload could lose it. The drag moves the map
  // by a few thousandths of a degree, so the longitude still rounds to 8.0.
  await expect
    .poll(() => page.evaluate('JSON.parse(localStorage.quarlith_settings_mirror ?? "{}").mapCenter?.lng.toFixed(1)'))
    .toBe('8.0');
  await page.reload();
  await expect.poll(() => page.evaluate(readView)).toMatch(/^8\.0.*,15$/);
  // The place is kept, but following isn't: the button has its first title again.
  await expect(page.locator('#locateBtn')).toHaveAttribute('title', 'My Location');
  await expect(page.locator('#locPrompt')).toHaveCount(0);
});

test('blocked location ends in one sheet that says what to do, and the button is off again', async ({
  page,
  context,
}) => {
  // Takes back the permission granted above for the whole file.
  await context.clearPermissions();
  await page.goto('/');
  await page.locator('#locPrompt').getByRole('button', { name: 'Maybe later' }).click();
  const button = page.locator('#locateBtn');
  await button.click();
  await page.getByRole('button', { name: 'Continue' }).click();
  const sheet = page.getByRole('dialog', { name: 'Location blocked' });
  // Several buttons may match this name, and a click wants exactly one.
  await sheet.getByRole('button', { name: 'Close' }).last().click();
  await expect(sheet).toBeHidden();
  await expect(button).toHaveAttribute('title', 'My Location');
});
