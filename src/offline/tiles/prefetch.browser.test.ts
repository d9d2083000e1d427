/*
 * Runs the background fetching against the browser's real response caches, with a fake `fetch` and
 * a fake map that stands still at zoom 12. A test sets up the basemap or overlays, awaits a pass
 * of `prefetchViewportTiles` or `warmWorldTiles`, and then looks at the calls of `fetch`, the
 * stored addresses and the index of tile use. The caches, the index and `localStorage` outlive a
 * test, so they are emptied before each one.
 */
import type { StyleSpecification } from 'maplibre-gl';
import { beforeEach, expect, test, vi } from 'vitest';
import { tileUseStore } from '../../archives/offline-stores';
import { getErrorLog } from '../../core/error-log';
import { services } from '../../core/services';
import { READABLE_TILE_CACHE_NAME, TILE_CACHE_NAME } from '../../core/tile-caches';
import { initBaseLayers, overlayLayers, setCurrentBase } from '../../map/basemaps/layer-catalogue';
import { createTileLayer } from '../../map/basemaps/layer-objects';
import { makeBounds } from '../../map/lat-lng-bounds';
import { markMapReady } from '../../map/map-ready';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { mapDiagnostics } from '../../map/renderer/map-diagnostics';
import { eventually } from '../../testing/eventually';
import { _quarlResetWarmTileMemo, prefetchViewportTiles } from './prefetch';
import { flushTileUse, type TileUseEntry } from './tile-use-index';
import { viewMovedSinceAnchor } from './view-movement';
import { warmWorldTiles } from './world-warm-up';

const fetchTile = vi.fn<typeof fetch>();
/**
 * Has just what the fetching asks of a map. Tests change the mocked answers to make it busy, moved
 * or styled.
 */
const map = {
  isMoving: vi.fn(() => false),
  areTilesLoaded: vi.fn(() => true),
  getZoom: () => 12,
  getCenter: vi.fn(() => ({ lat: 46.5, lng: 8 })),
  getBounds: () => makeBounds(46.49, 7.99, 46.51, 8.01),
  getStyle: vi.fn<() => Partial<StyleSpecification>>(() => ({ layers: [], sources: {} })),
  getSource: () => undefined,
  on: vi.fn(),
  off: vi.fn(),
};

/**
 * Looks only into the cache that the prefetch fills, not into the readable one.
 */
const storedTiles = async (): Promise<string[]> =>
  (await (await caches.open(TILE_CACHE_NAME)).keys()).map(({ url }) => url);

beforeEach(async () => {
  for (const name of [TILE_CACHE_NAME, READABLE_TILE_CACHE_NAME]) await caches.delete(name);
  await tileUseStore.clear();
  localStorage.clear();
  // A new Response for each call, because a body can be read only once.
  fetchTile.mockReset().mockImplementation(async () => new Response('tile'));
  vi.stubGlobal('fetch', fetchTile);
  vi.stubGlobal('devicePixelRatio', 1);
  services.openStreetMap = 'https://{s}.tiles.example';
  services.openTopoMap = 'https://{s}.topo.example';
  initBaseLayers();
  setCurrentBase('osm');
  setCurrentMap(map as unknown as MapView);
  markMapReady();
});

test('the tiles around the view are stored as the map asks for them, each once', async () => {
  await prefetchViewportTiles(false);
  const stored = await storedTiles();
  expect(stored).toContain('https://a.tiles.example/13/4278/2898.png');
  // As many calls as stored tiles: no address was asked for twice, and none failed.
  expect(stored).toHaveLength(fetchTile.mock.calls.length);
  expect(fetchTile.mock.calls[0][1]).toMatchObject({ mode: 'cors', priority: 'low', cache: 'reload' });
  await flushTileUse();
  expect(await tileUseStore.length()).toBe(stored.length);
  expect(mapDiagnostics.prefetch).toMatchObject({ active: false, cappedTo: stored.length, lastMode: 'fast' });

  fetchTile.mockClear();
  // With the memo forgotten, the second pass has to find the tiles by what was stored, and still
  // fetches none.
  _quarlResetWarmTileMemo();
  await prefetchViewportTiles(false);
  expect(fetchTile).not.toHaveBeenCalled();
});

test('what the map has shown isn’t fetched again, and counts as used now', async () => {
  const url = 'https://a.tiles.example/13/4278/2898.png';
  // Put into the readable cache only. The pass must find it there and not store a second copy in
  // its own.
  await (await caches.open(READABLE_TILE_CACHE_NAME)).put(url, new Response('shown'));
  await tileUseStore.setItem(url, { bytes: 5, lastUsed: 1 });
  await prefetchViewportTiles(false);
  expect(await storedTiles()).not.toContain(url);
  await flushTileUse();
  const { lastUsed, bytes } = (await tileUseStore.getItem(url)) as TileUseEntry;
  // The size stays at 5 while the time moves on from 1: a hit renews the entry without losing what
  // it knew.
  expect([bytes, lastUsed > 1]).toEqual([5, true]);
});

test('a host that can’t be reached is asked for one batch, and the world stays to be fetched', async () => {
  fetchTile.mockRejectedValue(new TypeError('Failed to fetch'));
  await warmWorldTiles();
  // Every item of the first batch fails, so `workInBatches` ends there. The world's batches have 6
  // tiles, those of the deep pass below have 10.
  expect(fetchTile).toHaveBeenCalledTimes(6);
  fetchTile.mockClear();
  await prefetchViewportTiles(true);
  expect(fetchTile).toHaveBeenCalledTimes(10);
  // The record is missing because the work was not completed, so a later call tries again.
  expect(localStorage.getItem('quarl_world_warm_v1')).toBeNull();
});

test.each([
  ['the page is hidden', () => void vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)],
  ['the network is gone', () => void vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)],
  [
    'a newer pass begins',
    () => {
      setCurrentBase('vector:none'); // so that the newer one fetches nothing
      return prefetchViewportTiles(true);
    },
  ],
])('a pass ends before its next batch when %s', async (_reason, happen) => {
  // Not awaited yet. The pass first waits for the map to be ready, so the `fetch` set below is in
  // place before its first call.
  const pass = prefetchViewportTiles(true);
  let happened: Promise<void> | undefined;
  fetchTile.mockImplementation(async () => {
    // Only the first call of the batch sets this off. The other nine find the promise already
    // there.
    happened ??= Promise.resolve(happen());
    return new Response('tile');
  });
  await pass;
  await happened;
  // The batch under way is finished and stored. The question before the second one then stops the
  // pass.
  expect(await storedTiles()).toHaveLength(10); // one batch
});

test('with the data saver on, only the near surroundings are fetched', async () => {
  vi.spyOn(navigator as Navigator & { connection: object }, 'connection', 'get').mockReturnValue({ saveData: true });
  await prefetchViewportTiles(true);
  // The deep pass isn't allowed here and returns before it fetches anything.
  expect(fetchTile).not.toHaveBeenCalled();
  await prefetchViewportTiles(false);
  expect(fetchTile.mock.calls.length).toBeLessThanOrEqual(40);
});

test('nothing is fetched while the map moves or loads its own tiles', async () => {
  map.areTilesLoaded.mockReturnValue(false);
  const pass = prefetchViewportTiles(false);
  // The pass gets as far as listening for `idle`, which is a few awaits after the call, so this
  // has to be waited for.
  await eventually(() => expect(map.on).toHaveBeenCalledWith('idle', expect.any(Function)));
  expect(fetchTile).not.toHaveBeenCalled();
  // Set before the listener is called: the map is asked again before each batch, and would
  // otherwise hold up every one until the patience runs out.
  map.areTilesLoaded.mockReturnValue(true);
  // Calls the listener that was registered last, as the map would when it comes to rest.
  map.on.mock.lastCall?.[1]();
  await pass;
  expect(fetchTile).toHaveBeenCalled();
});

test('a host whose tiles the map can’t read is asked no further, and noted once', async () => {
  // Leaves the overlay as the only source of tiles.
  setCurrentBase('vector:none');
  const layer = createTileLayer('https://closed.example/{z}/{x}/{y}');
  layer.addTo(map as unknown as MapView);
  overlayLayers.set('closed', layer);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // A plain object, because a Response made by a script is never opaque.
  fetchTile.mockImplementation(async () => ({ type: 'opaque', ok: false }) as Response);
  await prefetchViewportTiles(false);
  await prefetchViewportTiles(false);
  // Two passes, but one note: the host is remembered after the first refusal.
  expect(getErrorLog().filter(({ where }) => where === 'opaque-tile-refused')).toMatchObject([{ count: 1 }]);
  // The tiles of a batch are asked for together, before any answer can rule out the host.
  // Everything after that is skipped.
  expect(fetchTile.mock.calls.length).toBeLessThanOrEqual(10); // one batch
  expect(await storedTiles()).toEqual([]);
});

test('after a deep pass the next one waits until the view has moved by a tile', async () => {
  vi.spyOn(navigator as Navigator & { deviceMemory: number }, 'deviceMemory', 'get').mockReturnValue(2);
  // No deep pass has set an anchor yet, which counts as moved.
  expect(viewMovedSinceAnchor()).toBe(true);
  await prefetchViewportTiles(true);
  expect(viewMovedSinceAnchor()).toBe(false);
  // A tile at zoom 13 is 360 / 8192 = 0.044 degrees wide, so 0.05 is a little more than one. The
  // answer is given once, and then the centre is back at 8.
  map.getCenter.mockReturnValueOnce({ lat: 46.5, lng: 8.05 });
  expect(viewMovedSinceAnchor()).toBe(true);
  _quarlResetWarmTileMemo();
  // The view is where the anchor was, so it is the reset alone that makes this true.
  expect(viewMovedSinceAnchor()).toBe(true);
});

test('the vector tiles, sprites and letters of the style are fetched for a vector basemap', async () => {
  setCurrentBase('vector:vt-eclipse');
  // The first source has its network address behind a protocol of the page's own. The address
  // after the bar is the one to be fetched and stored.
  map.getStyle.mockReturnValue({
    sprite: 'https://style.example/sprite',
    glyphs: 'https://style.example/{fontstack}/{range}.pbf',
    layers: [{ id: 'name', type: 'symbol', source: 'world', layout: { 'text-font': ['Noto Sans'] } }],
    sources: {
      world: { type: 'vector', tiles: ['quarl-shortbread://{z}/{x}/{y}|https://vector.example/{z}/{x}/{y}'] },
      saved: { type: 'vector', tiles: ['pmtiles://a1/{z}/{x}/{y}'] },
    },
  });
  // The sprite's index has to be valid JSON, unlike the tiles and pictures.
  fetchTile.mockImplementation(async (url) => (/json/.test(String(url)) ? Response.json({}) : new Response('tile')));
  await prefetchViewportTiles(false);
  // The pass doesn't wait for the sprites and letters, so they may arrive after it has ended. The
  // vector tile has zoom 12, the map's own, where images have 13.
  await eventually(async () =>
    expect(await storedTiles()).toEqual(
      expect.arrayContaining([
        'https://vector.example/12/2139/1449',
        'https://style.example/sprite@2x.png',
        'https://style.example/sprite@2x.json',
        'https://style.example/Noto%20Sans/0-255.pbf',
      ]),
    ),
  );
});

test('the world is fetched once a week for each basemap, and again when it was left half-way', async () => {
  // Changing the basemap during the first batch leaves the world of the old one incomplete, so
  // nothing is recorded for it.
  fetchTile.mockImplementation(async () => {
    setCurrentBase('topo');
    return new Response('tile');
  });
  await warmWorldTiles();
  expect(localStorage.getItem('quarl_world_warm_v1')).toBeNull();

  fetchTile.mockImplementation(async () => new Response('tile'));
  await warmWorldTiles();
  // The last tile of zoom 5, as columns and rows run from 0 to 2 ** 5 - 1 = 31.
  expect(await storedTiles()).toContain('https://a.topo.example/5/31/31.png');
  expect(JSON.parse(localStorage.getItem('quarl_world_warm_v1') ?? '')).toEqual({ topo: expect.any(Number) });
});
