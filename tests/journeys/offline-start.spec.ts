/*
 * Lets the service worker take over the page, cuts the network and checks what still works: tiles,
 * place, names, items and the language. The journeys share one order: what is needed later must
 * first be seen, stored or cached while online, and only then does the context go offline. The
 * last journey brings its own server, as it has to replace the app's version while a page is open.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, type Page, test } from '@playwright/test';
import sirv from 'sirv';
import { addMarker, answerWithTile, chooseBasemap, redTile, waitForMap } from './steps';

test.use({ serviceWorkers: 'allow' });

/** From here on, the service worker answers the page. */
async function openWithWorker(page: Page): Promise<void> {
  // The first load comes from the server. The page is not loaded again while the test waits, so
  // the worker has to take over a page that is already open.
  await page.goto('/');
  // It first copies hundreds of files, which takes a busy machine more than a minute.
  await expect.poll(() => page.evaluate('navigator.serviceWorker.controller?.state'), { timeout: 0 }).toBe('activated');
  await waitForMap(page);
}

/** What the map shows beside the controls. */
const readColour = (page: Page): Promise<string> =>
  page.screenshot({ clip: { x: 200, y: 200, width: 2, height: 2 } }).then((picture) => picture.toString('base64'));

test('tiles seen once are on the map at the next start, without a network', async ({ page, context }) => {
  const tiles = 'https://*.tile.opentopomap.org/**';
  await context.route(tiles, (route) => answerWithTile(route, redTile));
  await openWithWorker(page);
  const before = await readColour(page);
  await chooseBasemap(page, 'OpenTopoMap', 'topo');
  await page.keyboard.press('Escape');
  await waitForMap(page);
  let red = before;
  // Tiles fade in, so one changed picture is not enough: two in a row must be equal and differ
  // from the start. With A before and the readings A, B, C, C, only the fourth gives true, and
  // 'red' then holds the final colour.
  const hasFadedIn = async (): Promise<boolean> => {
    const last = red;
    red = await readColour(page);
    return red === last && red !== before;
  };
  // The pause keeps two pictures from being equal merely because they were taken at nearly the
  // same moment of the fading.
  await expect.poll(hasFadedIn, { intervals: [500] }).toBe(true);
  await expect.poll(() => page.evaluate('quarlTileStats().then((stats) => stats.fromNetwork)')).toBeGreaterThan(0);

  await context.unroute(tiles);
  await context.setOffline(true);
  await page.reload();
  await waitForMap(page);
  await expect.poll(() => readColour(page)).toBe(red);
  await expect.poll(() => page.evaluate('quarlTileStats().then((stats) => stats.servedFromCache)')).toBeGreaterThan(0);
});

test('without a network the map is where it was, with its names and the user’s items', async ({ page, context }) => {
  // The argument is source text for a condition on 'layer', pasted into the filter that runs in
  // the page.
  const listDrawn = (layers: string) =>
    page.evaluate(`_quarlMap.queryRenderedFeatures().filter(({ layer }) => ${layers}).map(({ layer }) => layer.id)`);
  await openWithWorker(page);
  await page.evaluate('_quarlMap.jumpTo({ zoom: 4 })');
  await page.mouse.move(300, 200);
  await page.mouse.wheel(0, 600);
  await addMarker(page, 'Base camp');
  // Longitude comes first, as in the stored reading below, and four decimals absorb rounding.
  const readPlace = () =>
    page.evaluate('[..._quarlMap.getCenter().toArray(), _quarlMap.getZoom()].map((n) => n.toFixed(4))');
  // Before anything is stored the three values are undefined and join to ',,', which equals no
  // real place, so the poll goes on.
  const readStoredPlace = () =>
    page.evaluate(`(() => {
      const { mapCenter, mapZoom } = JSON.parse(localStorage.quarlith_settings_mirror);
      return [mapCenter?.lng, mapCenter?.lat, mapZoom].map((n) => n?.toFixed(4));
    })()`);
  // The map may still be moving to the marker.
  await expect.poll(async () => String(await readStoredPlace()) === String(await readPlace())).toBe(true);
  const place = await readPlace();

  await context.setOffline(true);
  await page.reload();
  await waitForMap(page);
  // Not polled, since the map has to begin at this place and not arrive there later.
  expect(await readPlace()).toEqual(place);
  await expect
    .poll(() => listDrawn("layer.source === 'versatiles-shortbread' && layer.type === 'symbol'"))
    .not.toEqual([]);
  await expect.poll(() => listDrawn("layer.id.startsWith('markers3d')")).not.toEqual([]);
});

/** A vector tile with one path across it. */
const pathTile = Buffer.from('Gi94AgoHc3RyZWV0cxIREgIAABgCIgkJAIBACoBA/z8aBGtpbmQiBgoEcGF0aCiAIA==', 'base64');

test('a map that was seen from afar alone says so when looked at closely, until the network is back', async ({
  page,
  context,
}) => {
  let finest = 14; // a service that fails from the start would be asked again only after a while
  await context.route('https://tiles.versatiles.org/**', (route) => {
    // The address ends in zoom, column and row, so the third part from the end is the zoom:
    // '/13/4289/2867' gives 13.
    const zoom = Number(new URL(route.request().url()).pathname.split('/').at(-3));
    if (zoom > finest) return route.abort();
    // The path is sent only beyond zoom 9, so seeing it later proves that a finer tile has
    // arrived.
    const body = zoom > 9 ? pathTile : '';
    return route.fulfill({ body, headers: { 'Access-Control-Allow-Origin': '*' } });
  });
  await openWithWorker(page);
  const note = page.locator('#missingDetail');
  // From here finer tiles fail even while online, so none can be fetched ahead and kept for the
  // closer look.
  finest = 9;
  await page.evaluate('_quarlMap.jumpTo({ center: [8.5, 47.3], zoom: 9 })');
  await waitForMap(page);
  await expect(note).toBeEmpty();

  await context.setOffline(true);
  await page.evaluate('_quarlMap.jumpTo({ center: [8.5, 47.3], zoom: 13 })');
  await expect(note).toHaveText('Overview only, without detail');

  finest = 14;
  // Nothing moves the map after this: it has to notice the network and ask again by itself.
  await context.setOffline(false);
  await expect
    .poll(() => page.evaluate('_quarlMap.queryRenderedFeatures().map(({ properties }) => properties.kind)'))
    .toContain('path');
  await expect(note).toBeEmpty();
});

test('the language can be changed without a network', async ({ page, context }) => {
  // The build puts a hash into the name, so it is looked up in the built files.
  const german = readdirSync('dist/assets').find((name) => /^de-.*\.js$/.test(name));
  await openWithWorker(page);
  // The script has to be in a cache before the network goes. The match is turned into a boolean,
  // as a response can't be handed back to the test.
  await expect.poll(() => page.evaluate(`caches.match('/assets/${german}').then(Boolean)`)).toBe(true);
  await context.setOffline(true);
  await page.evaluate("setAppLanguage('de')");
  await expect(page.locator('#btnLayers')).toHaveText('Kartenebenen');
});

test('a page opened before an update still gets the scripts that it loads later', async ({ page }) => {
  const lateScript = `/assets/${readdirSync('dist/assets').find((name) => name.endsWith('.js'))}`;
  const options = {
    dev: true,
    // Keeps the browser's own HTTP cache out of it, which could otherwise supply the script in
    // place of the service worker.
    setHeaders: (response: ServerResponse) => response.setHeader('Cache-Control', 'no-store'),
  };
  const files = sirv('dist', options);
  let isUpdated = false; // the server then has a new version, without that script
  // Before the update the built files are served as they are. Afterwards the late script is gone
  // and the worker's script has changed, which is how a browser recognises a new version.
  const server = createServer((request, response) => {
    if (isUpdated && request.url === lateScript) return response.writeHead(404).end();
    if (isUpdated && request.url === '/service-worker.js') {
      // The script leaves the worker's list together with its comma, so the new version doesn't
      // ask for a file that the server no longer has.
      const worker = readFileSync('dist/service-worker.js', 'utf8').replace(`${lateScript},`, '');
      // The first eight hex digits that stand right before a backtick are replaced: '-1a2b3c4d'
      // becomes '-next', which gives the new version a different name.
      const next = worker.replace(/-[0-9a-f]{8}(?=`)/, '-next');
      return response.writeHead(200, { 'Content-Type': 'text/javascript' }).end(next);
    }
    files(request, response, () => void response.writeHead(404).end());
  });
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, () => resolve()));
  const listVersions = async () =>
    ((await page.evaluate('caches.keys()')) as string[]).filter((name) => name.startsWith('quarlith-app-'));
  // A page without a map: its prefetching would keep the old worker busy, and the new one waits for a quiet moment.
  const address = `http://localhost:${(server.address() as AddressInfo).port}/404.html`;
  try {
    await page.goto(address);
    await page.evaluate("navigator.serviceWorker.register('/service-worker.js').then(() => true)");
    await expect.poll(() => page.evaluate('navigator.serviceWorker.controller?.state')).toBe('activated');
    const [firstVersion] = await listVersions();
    isUpdated = true;
    // The listener is added before the update is asked for, so the change of worker can't be
    // missed. The call returns only when it has happened.
    await page.evaluate(`new Promise((resolve) => {
      navigator.serviceWorker.addEventListener('controllerchange', () => resolve(true));
      navigator.serviceWorker.getRegistration().then((found) => found.update());
    })`);
    await expect.poll(() => page.evaluate('navigator.serviceWorker.controller?.state')).toBe('activated');
    expect(await listVersions()).toContain(firstVersion);
    // The server now answers this address with 404, so a 200 must come from the files kept for the
    // old version.
    expect(await page.evaluate(`fetch('${lateScript}').then(({ status }) => status)`)).toBe(200);
    // The first leaves the old page, the second finds that it is gone.
    await page.goto(address);
    await page.goto(address);
    await expect.poll(listVersions).not.toContain(firstVersion);
  } finally {
    // Connections that browsers keep open would hold up the closing of the server, so they are
    // ended first.
    server.closeAllConnections();
    server.close();
  }
});
