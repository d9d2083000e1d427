import { gzipSync } from 'node:zlib';
import { expect, type Page, test } from '@playwright/test';

const listBootMarks = (page: Page): Promise<string[]> =>
  page.evaluate('quarlBootMarks().map((mark) => mark.name)') as Promise<string[]>;

const waitForStart = (page: Page) => expect.poll(() => listBootMarks(page)).toContain('init:done');

test('a start with stored settings goes through its steps in order', async ({ page }) => {
  await page.goto('/');
  await waitForStart(page);
  await page.reload();
  await expect.poll(() => listBootMarks(page)).toContain('init:done');
  // Steps that run side by side end in any order.
  const sideBySide = [
    'loadData',
    'loadSavedMaps',
    'bootstrapBundledArchives',
    'loadOfflineArchives',
    'initPoiTiles',
    'renderObjectsList',
  ];
  const names = await listBootMarks(page);
  expect(names.slice(0, names.indexOf('init:done') + 1).filter((name) => !sideBySide.includes(name))).toEqual([
    'initEvents',
    'init:start',
    'i18n',
    'settingsMirror',
    'initLayers',
    'initMap',
    'settings:read',
    'settings:migrate',
    'loadSettings',
    'settingsSettled',
    'userData+archives',
    'applySettings',
    'firstTilesReady',
    'splashHidden',
    'probeNativeArchives',
    'init:done',
  ]);
});

test('the first paint has the stored theme, accent and night mode, before the app itself has loaded', async ({
  page,
}) => {
  await page.addInitScript(() => {
    localStorage.setItem('quarlith_theme', 'light');
    localStorage.setItem('quarlith_accent', 'teal');
    localStorage.setItem('quarlith_settings_mirror', '{"nightMode":"red"}');
  });
  await page.route('**/assets/*.js', (route) => route.abort());
  await page.goto('/');
  const root = page.locator('html');
  await expect(root).toHaveAttribute('data-theme', 'light');
  await expect(root).toHaveAttribute('data-accent', 'teal');
  await expect(root).toHaveAttribute('data-nightmode', 'red');
});

test('the buttons of the first paint have their icons, and stay in place when the app has loaded', async ({ page }) => {
  const listButtons = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('#bottomNav button, #brControls button')]
        .filter((button) => button.checkVisibility())
        .map((button) => {
          const { left, top } = button.getBoundingClientRect();
          return `${button.id} at ${left}, ${top}${button.querySelector('svg') ? '' : ' without icon'}`;
        }),
    );
  await page.route('**/assets/*.js', (route) => route.abort());
  await page.goto('/');
  const painted = await listButtons();
  expect(painted.join()).toContain('btnMenu');
  expect(painted.join()).not.toContain('without icon');
  await page.unroute('**/assets/*.js');
  await page.reload();
  await expect.poll(() => page.evaluate('"startAdd" in window')).toBe(true);
  expect(await listButtons()).toEqual(painted);
});

test('the last press before the app could answer counts', async ({ page }) => {
  let load = () => {};
  const loading = new Promise<void>((resolve) => {
    load = resolve;
  });
  await page.route('**/assets/index-*.js', (route) => loading.then(() => route.continue()));
  await page.goto('/', { waitUntil: 'commit' });
  await page.locator('#btnMenu').click();
  await page.locator('#btnLayers').click();
  load();
  await expect(page.locator('#layersPanel')).toBeVisible();
  await expect(page.locator('#drawer')).toBeHidden();
});

test.describe('with the service worker', () => {
  test.use({ serviceWorkers: 'allow' });

  test('the app starts without a network after one visit', async ({ page, context }) => {
    await page.goto('/');
    await page.evaluate(async () => {
      await navigator.serviceWorker.ready;
    });
    await context.setOffline(true);
    await page.reload();
    await waitForStart(page);
    await expect(page.locator('#bottomNav')).toBeVisible();
  });
});

test('on a slow line the page asks for its scripts together, not one after another', async ({ page }) => {
  await page.route('**/head/appearance.js', () => {}); // the first one never comes
  const asked = [/early-press/, /style-.*css/, /maplibre-.*js/].map((file) => page.waitForRequest(file));
  await page.goto('/', { waitUntil: 'commit' });
  await Promise.all(asked);
});

test('the map waits for at most 120 kB of script beside the renderer', async ({ page, request }) => {
  await page.goto('/');
  const scripts = page.locator('script[src], link[rel=modulepreload]');
  const addresses = await scripts.evaluateAll((list) => list.map((each) => Object(each).src ?? Object(each).href));
  const own = [...new Set(addresses)].filter((address) => !address.includes('maplibre'));
  const sizes = await Promise.all(
    own.map(async (address) => gzipSync(await (await request.get(address)).body()).length),
  );
  const total = sizes.reduce((sum, size) => sum + size, 0);
  expect(total).toBeGreaterThan(10_000);
  expect(total).toBeLessThan(120_000);
});

test('a missing address is answered as missing, and part of a file as a part', async ({ request }) => {
  expect((await request.get('/assets/gone.js')).status()).toBe(404);
  const part = await request.get('/manifest.json', { headers: { range: 'bytes=0-9' } });
  expect(part.status()).toBe(206);
  expect((await part.body()).length).toBe(10);
});

test('the server compresses the app, and no other page may frame it', async ({ request }) => {
  const headers = (await request.get('/')).headers();
  expect(headers['content-security-policy']).toContain("frame-ancestors 'none'");
  expect(headers['content-encoding']).toBe('gzip');
});

test('where the map can’t be drawn, the app says so and the rest of it works', async ({ page }) => {
  await page.addInitScript(() => {
    HTMLCanvasElement.prototype.getContext = () => null;
  });
  await page.goto('/');
  await expect(page.getByRole('alert')).toContainText('could not start the map');
  await page.locator('#btnMenu').click();
  await expect(page.locator('#drawer')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.locator('#drawer')).toBeHidden();
});
