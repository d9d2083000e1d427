/*
 * Runs `downloadCurrentArea` against the browser's own cache storage and page, with `fetch`
 * replaced by a mock and the map by an object that knows just its zoom and bounds. A test sets the
 * view or the layers, starts the download and then compares three things: the requests made, the
 * entries in the tile cache and the text of the status banner. The cache, page, mock, basemap and
 * view are set anew before each test, because downloads leave tiles behind that a later one would
 * not fetch again. Where a dialog is expected, the download is started without `await` and awaited
 * after the answer, as it can't end before.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { tilesInBounds } from '../../archives/tile-maths';
import { findInCache } from '../../core/find-in-cache';
import { services } from '../../core/services';
import { TILE_CACHE_NAME } from '../../core/tile-caches';
import { initBaseLayers, overlayLayers, setCurrentBase } from '../../map/basemaps/layer-catalogue';
import {
  createArcgisServiceLayer,
  createGeoJsonOverlay,
  createTileLayer,
  type TileLayer,
} from '../../map/basemaps/layer-objects';
import { makeBounds } from '../../map/lat-lng-bounds';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { wmsTileSources, wmsTileUrl } from '../../map/renderer/wms-tiles';
import { answerDialog } from '../../testing/dialogs';
import { enforceBudget } from '../tiles/tile-budget';
import { downloadCurrentArea } from './view-download';

const fetchTile = vi.fn<typeof fetch>();
/**
 * Undefined while there is no banner, which the test of a stopped download relies on.
 */
const message = () => document.getElementById('qStatusBanner')?.textContent;

/**
 * `size` is in degrees, from the corner at 46° north, 8° east. A tile at zoom 12 is 360 / 4096,
 * about 0.09°, wide, so 0.01 needs few tiles, while 1 needs enough to bring up the question.
 */
function showView(size: number): void {
  setCurrentMap({ getZoom: () => 12, getBounds: () => makeBounds(46, 8, 46 + size, 8 + size) } as unknown as MapView);
}

beforeEach(async () => {
  document.body.replaceChildren();
  await caches.delete(TILE_CACHE_NAME);
  // A new response for each call, since the body of one can be read only once.
  fetchTile.mockReset().mockImplementation(async () => new Response('tile'));
  vi.stubGlobal('fetch', fetchTile);
  // Has to come before `initBaseLayers`, which sets up the layers for the test.
  services.openStreetMap = 'https://{s}.tiles.example';
  initBaseLayers();
  setCurrentBase('osm');
  showView(0.01);
});

test('the view is saved, and what is there already isn’t fetched again', async () => {
  await downloadCurrentArea();
  // The expected number comes from the first run itself, so the test doesn't depend on which zooms
  // a view takes in. One cache entry for each request also shows that no tile was asked for twice.
  const { length } = fetchTile.mock.calls;
  expect(await (await caches.open(TILE_CACHE_NAME)).keys()).toHaveLength(length);
  expect(message()).toBe(`✓ ${length} new tiles saved across 1 layer(s) — this area is available offline`);
  await downloadCurrentArea();
  expect(message()).toMatch(/^✓ 0 new tiles/);
  expect(document.getElementById('dlProgressWrap')).toBeNull();
});

test('a view across the date line is saved on both sides', async () => {
  // The eastern edge, 180.02, is the same meridian as -179.98. Zoom 12 has columns 0 to 4095, so
  // the view touches the last one on one side and the first on the other.
  const bounds = makeBounds(0.01, 179.99, 0.02, 180.02);
  setCurrentMap({ getZoom: () => 12, getBounds: () => bounds } as unknown as MapView);
  await downloadCurrentArea();
  // A path such as `/12/4095/…` splits into an empty part, the zoom, the column and the rest;
  // parts 1 and 2 are kept.
  const columns = fetchTile.mock.calls.map(([url]) => new URL(`${url}`).pathname.split('/').slice(1, 3).join('/'));
  expect(columns).toEqual(expect.arrayContaining(['12/0', '12/4095']));
});

test('tiles that could not be saved are not called saved; where there is no tile, nothing is missing', async () => {
  fetchTile.mockImplementation(async () => new Response('', { status: 404 }));
  await downloadCurrentArea();
  expect(message()).toMatch(/^✓ 0 new tiles/);
  // The first run got 404 throughout and so stored nothing; its addresses are asked for again in
  // the second run and can be given different fates.
  const urls = [...new Set(fetchTile.mock.calls.map(([url]) => url))];
  const passing = urls[2];
  fetchTile.mockImplementation(async (url) => {
    if (url === urls[0]) throw new TypeError('offline');
    // The mock's calls include the first run and the current one, so a count of 2 means the first
    // try of the second run. This tile gets 500 once and 404 on the retry, and must not count as
    // failed; the other two fail at every try, which makes the 2 in the message.
    const isFirst = fetchTile.mock.calls.filter(([other]) => other === url).length === 2;
    return new Response('', { status: url === urls[1] || (url === passing && isFirst) ? 500 : 404 });
  });
  await downloadCurrentArea();
  expect(message()).toBe('0 tiles saved, 2 failed — parts of this area are missing offline');
});

test('images of the user’s own map server are saved as the map asks for them, other servers’ are named as missing', async () => {
  const show = (key: string, name: string, layer: TileLayer) =>
    overlayLayers.set(key, Object.assign(layer, { _onMap: true, _name: () => name }));
  // The `w` in the address is the key under which `wmsTileSources` holds the server, set a few
  // lines below.
  show('custom:w', 'Parcels', createTileLayer('quarl-wms://w/{z}/{x}/{y}', { _isWms: true }));
  show('usfsRoads', 'USFS roads', createArcgisServiceLayer('https://roads.example/MapServer'));
  const fires = Object.assign(createGeoJsonOverlay(), { _onMap: true, _name: () => 'Fires' });
  overlayLayers.set('wildfire', fires);
  wmsTileSources.set('w', { url: 'https://parcels.example/wms', layers: 'p' });
  await downloadCurrentArea();
  expect(message()).toMatch(/across 2 layer\(s\) — this area is available offline\nNot saved: USFS roads, Fires$/);
  // Equal edges make the bounds a single point, so `x0` and `y0` name the one tile there, a zoom
  // level above the view's 12.
  const { x0: x, y0: y } = tilesInBounds({ minLat: 46.001, minLon: 8.001, maxLat: 46.001, maxLon: 8.001 }, 13);
  expect(await findInCache(TILE_CACHE_NAME, wmsTileUrl(`quarl-wms://w/13/${x}/${y}`))).toBeDefined();

  await caches.delete(TILE_CACHE_NAME);
  // A map server may send its error report with status 200, so the content type alone tells it
  // from an image. Such answers have to count as failed.
  const report = { headers: { 'Content-Type': 'application/vnd.ogc.se_xml' } };
  fetchTile.mockImplementation(async (url) => new Response('', `${url}`.includes('parcels') ? report : {}));
  await downloadCurrentArea();
  expect(message()).toMatch(/tiles saved, [1-9]\d* failed — parts of this area are missing offline\n/);
});

test('seen tiles go before those of a saved view', async () => {
  await downloadCurrentArea();
  const cache = await caches.open(TILE_CACHE_NAME);
  const { length } = await cache.keys();
  // Put in directly, as a tile that no saved view claims. The count was taken before it, so after
  // the budget has run one entry must be gone.
  await cache.put('https://tiles.example/seen', new Response('tile'));
  await enforceBudget({ force: true });
  expect(await cache.keys()).toHaveLength(length);
});

test('closing the card stops after the tiles under way', async () => {
  fetchTile.mockImplementation(async () => {
    document.querySelector<HTMLElement>('#dlProgressWrap button')?.click();
    return new Response('tile');
  });
  await downloadCurrentArea();
  // Six is the size of a group for a view: the click comes while the first group is being fetched,
  // that group finishes and no other begins.
  expect(fetchTile).toHaveBeenCalledTimes(6);
  expect(document.getElementById('dlProgressWrap')).toBeNull();
  expect(message()).toBeUndefined();
});

test('a large view is saved only when the user agrees', async () => {
  showView(1);
  // Not awaited yet: the download waits for the dialog, which the next line answers.
  const download = downloadCurrentArea();
  expect(await answerDialog('cancel')).toMatch(/Download [\d,]+ tiles for 1 layer/);
  await download;
  expect(fetchTile).not.toHaveBeenCalled();
});

test('a basemap that may only be streamed says so', async () => {
  setCurrentBase('googleSatellite');
  const download = downloadCurrentArea();
  await answerDialog('cancel', 'Google imagery streams online only');
  await download;
});
