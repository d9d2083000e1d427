/*
 * Answers the elevation requests with one level tile and then reads the ground in three ways: in
 * the status bar, along a measured line and as a visible area. Since the height is 500 m
 * everywhere, the expected numbers don't depend on where exactly the clicks land.
 */
import { expect, test } from '@playwright/test';
import { answerWithTile, chooseInSheet, chooseTool, openApp } from './steps';

/** One pixel at 500 m, which is a whole elevation tile. */
const plain = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGNo/MIAAANvAXZkmadFAAAAAElFTkSuQmCC',
  'base64',
);

test('the ground can be read: its height in the middle, along a measured line, and what is seen of it', async ({
  page,
  context,
}) => {
  // Set before the app opens, so that its first elevation request already gets the level tile.
  await context.route('**/*.webp', (route) => answerWithTile(route, plain));
  await openApp(page);
  // 500 m / 0.3048 is 1640.4 ft, shown as 1,640 here and without the comma in the profile.
  await expect(page.locator('#sbElev')).toHaveText('1,640 ft / 500 m');

  await chooseTool(page, 'Measure');
  await chooseInSheet(page.locator('#measurePanel'), 'Profile');
  await page.mouse.click(450, 200);
  await page.mouse.dblclick(600, 300);
  await expect(page.locator('#profileStats')).toContainText('Max: 1640 ft');
  await page.locator('#profileCanvas').hover();
  await expect(page.locator('#profileHover')).toContainText('Elev: 1640 ft');
  await page.locator('#profileModal').getByRole('button', { name: 'Close' }).click();

  await chooseTool(page, 'Viewshed');
  await page.mouse.click(600, 250);
  const popup = page.locator('.maplibregl-popup');
  await expect(popup).toContainText('Visible area');
  await popup.getByRole('button', { name: 'Clear viewshed' }).click();
  await expect(popup).toHaveCount(0);
});
