/*
 * Shows weather and wind on a phone-sized page, with every forecast answered by a fixed reply. The
 * same numbers reach the weather box, the panel of a tapped point and the wind layer, so each can
 * be checked by its text or by its drawn features. The wind layer is then followed through a
 * reload, a loss of the network and its return.
 */
import { expect, type Route, test } from '@playwright/test';
import { chooseTool, openApp } from './steps';

test.use({ serviceWorkers: 'allow', viewport: { width: 390, height: 844 } });

/** Answers for one place or a list of places. */
function forecast(route: Route): Promise<void> {
  const { searchParams } = new URL(route.request().url());
  const places = (searchParams.get('latitude') ?? '').split(',');
  const longitudes = (searchParams.get('longitude') ?? '').split(',');
  const current = { temperature_2m: 41, weather_code: 61, wind_speed_10m: 20, wind_direction_10m: 270 };
  // Latitudes and longitudes are parallel lists: 46,47 with 8,9 gives the places 46/8 and 47/9.
  const answers = places.map((lat, index) => ({
    latitude: Number(lat),
    longitude: Number(longitudes[index]),
    current,
  }));
  // One place is answered with a bare object and several with an array, as Open-Meteo does. The
  // header is needed because the page has another origin.
  return route.fulfill({
    json: answers.length > 1 ? answers : answers[0],
    headers: { 'Access-Control-Allow-Origin': '*' },
  });
}

test('the weather is on the map and at a tapped point, and the wind stays over a reload, and leaves and returns with the network', async ({
  page,
  context,
}) => {
  await context.route('https://api.open-meteo.com/v1/forecast**', forecast);
  await openApp(page);
  await expect(page.locator('#weatherBox')).toContainText('41°F');

  await chooseTool(page, 'Point Info');
  await page.mouse.click(150, 250);
  const panel = page.getByRole('dialog', { name: 'Point Info' });
  // Code 61 and speed 20 of the fixed reply, as the panel words them.
  await expect(panel).toContainText('Rain · 20 mph');
  await expect(panel).toContainText('MGRS');
  await panel.getByRole('button', { name: 'Close' }).click();

  await page.locator('#btnLayers').click();
  await page.getByRole('switch', { name: 'Wind barbs (Open-Meteo)' }).click();
  // A function, so that each poll counts what is drawn at that moment.
  const barbs = () => page.evaluate("_quarlMap.queryRenderedFeatures({ layers: ['quarl-wind-barbs'] }).length");
  await expect.poll(barbs).toBeGreaterThan(20);
  await openApp(page);
  // The switch isn't touched again, so the layer can only return from a stored choice.
  await expect.poll(() => page.evaluate("!!_quarlMap.getLayer('quarl-wind-barbs')")).toBe(true);
  await expect.poll(barbs).toBeGreaterThan(20);
  await context.setOffline(true);
  await expect(page.locator('#weatherBox')).toBeHidden();
  await expect(page.locator('#qStatusBanner')).toHaveText('Not shown without a connection: Wind barbs (Open-Meteo)');
  // Needs no polling, since the banner has already said that the layer is gone.
  expect(await page.evaluate("!!_quarlMap.getLayer('quarl-wind-barbs')")).toBe(false);
  await context.setOffline(false);
  await expect.poll(() => page.evaluate("!!_quarlMap.getLayer('quarl-wind-barbs')")).toBe(true);
});
