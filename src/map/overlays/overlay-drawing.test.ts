/*
 * Puts overlays of different kinds through `describeOverlay` and compares the layers, source id
 * and source fields with what the renderer should get. The last test covers a side effect:
 * describing an overlay also registers its service in the tables that `transformMapRequest` and
 * `fetchWmsTile` read. There the description has to come before the request. The clock and the
 * network state are stubbed, because hourly addresses and relief depend on them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { createArcgisServiceLayer, createGeoJsonOverlay, createTileLayer } from '../basemaps/layer-objects';
import { transformMapRequest } from '../renderer/request-transform';
import { fetchWmsTile } from '../renderer/wms-tiles';
import { describeOverlay } from './overlay-drawing';

// Relief depends on the network, so each test starts online; the relief test goes offline by
// itself.
beforeEach(() => void vi.stubGlobal('navigator', { onLine: true }));

/**
 * Both `id` and `source` are rewritten: `water` from `archive` becomes `gl-ov-k-water` from
 * `gl-ov-k`.
 */
const archiveLayers = [{ id: 'water', type: 'fill' as const, source: 'archive', 'source-layer': 'ocean' }];

test.each([
  [
    'tiles',
    createTileLayer('https://{s}.a/{z}/{x}/{y}{r}.png', { minZoom: 3, maxNativeZoom: 16 }),
    ['raster gl-ov-k'],
    {
      tiles: ['https://a.a/{z}/{x}/{y}.png', 'https://b.a/{z}/{x}/{y}.png', 'https://c.a/{z}/{x}/{y}.png'],
      minzoom: 3,
      maxzoom: 16,
    },
  ],
  [
    'an image of any area',
    createTileLayer('https://a/export?bbox={bbox-epsg-3857}'),
    ['raster gl-ov-k'],
    { tiles: ['https://a/export?bbox={bbox-epsg-3857}'], maxzoom: 19 },
  ],
  [
    'an hourly forecast',
    createTileLayer('https://a/{z}?', { _hourly: true }),
    ['raster gl-ov-k'],
    { tiles: ['https://a/{z}?&time=7200000'] },
  ],
  [
    'an ArcGIS service',
    createArcgisServiceLayer('https://a/MapServer'),
    ['raster gl-ov-k'],
    { tiles: ['arcgisdyn:k/{z}/{x}/{y}'] },
  ],
  [
    'an ArcGIS service of the moment',
    createArcgisServiceLayer('https://a/MapServer', { _hourly: true }),
    ['raster gl-ov-k'],
    { tiles: ['arcgisdyn:k/{z}/{x}/{y}?time=7200000'] },
  ],
  [
    'a WMS',
    createTileLayer('', { _isWms: true, _customId: 'w', _wmsUrl: 'https://a/wms', maxNativeZoom: 5 }),
    ['raster gl-ov-k'],
    { tiles: ['quarl-wms://w/{z}/{x}/{y}'], maxzoom: 21 },
  ],
  [
    'a terrain shading',
    createTileLayer('', { _isSlopeCompute: true, computeMode: 'aspect' }),
    ['raster gl-ov-k'],
    { tiles: ['quarl-slope://aspect/{z}/{x}/{y}'] },
  ],
  [
    'a saved map of images',
    createTileLayer('pmtiles://a', { _isArchiveOverlay: true }),
    ['raster gl-ov-k'],
    { type: 'raster', url: 'pmtiles://a' },
  ],
  [
    'a saved vector map',
    createTileLayer('', { _isVectorArchiveOverlay: true, _vectorTileUrl: 'pmtiles://a', _styleLayers: archiveLayers }),
    ['fill gl-ov-k-water'],
    { type: 'vector', url: 'pmtiles://a' },
  ],
  [
    'features',
    createGeoJsonOverlay(),
    ['fill gl-ov-k-fill', 'line gl-ov-k-line', 'circle gl-ov-k-pt'],
    { type: 'geojson' },
  ],
  [
    'named features',
    createGeoJsonOverlay({ _labelField: 'name' }),
    ['fill gl-ov-k-fill', 'line gl-ov-k-line', 'circle gl-ov-k-pt', 'symbol gl-ov-k-label'],
    { type: 'geojson' },
  ],
])('%s', (_kind, layer, layers, source) => {
  // The clock stands 50 minutes into an hour: 10,200,000 ms rounded down to a multiple of
  // 3,600,000 gives the 7,200,000 in the hourly addresses.
  vi.useFakeTimers({ now: 7_200_000 + 3_000_000 });
  const drawing = describeOverlay('k', layer);
  expect(drawing?.layers.map(({ type, id }) => `${type} ${id}`)).toEqual(layers);
  // `toMatchObject` passes over fields that a row doesn't name, such as the tile size, so a row
  // lists just what is special to its kind.
  expect(drawing).toMatchObject({ sourceId: 'gl-ov-k', source });
  expect(drawing?.layers.every((drawn) => 'source' in drawn && drawn.source === 'gl-ov-k')).toBe(true);
});

test('an overlay whose service this deployment doesn’t have is left out', () => {
  expect(describeOverlay('k', createTileLayer(''))).toBeUndefined();
  // The address has a `{z}` and would pass as a template, but an overlay marked as WMS is judged
  // by `_wmsUrl`.
  const wms = createTileLayer('quarl-wms://k/{z}/{x}/{y}', { _isWms: true, _customId: 'k', _wmsUrl: '' });
  expect(describeOverlay('k', wms)).toBeUndefined();
});

test('relief comes from elevation data, and from ready-made tiles without a network', () => {
  const relief = createTileLayer('https://a/{z}/{x}/{y}', { _demHillshade: true });
  expect(describeOverlay('hillshade', relief)).toMatchObject({
    sourceId: 'gl-ov-hillshade-dem',
    source: { type: 'raster-dem' },
    layers: [{ id: 'gl-ov-hillshade', type: 'hillshade' }],
  });
  // Offline the same layer falls through to the last branch, where its `{z}` template makes it an
  // ordinary raster under the same layer id.
  vi.stubGlobal('navigator', { onLine: false });
  expect(describeOverlay('hillshade', relief)?.layers).toMatchObject([{ id: 'gl-ov-hillshade', type: 'raster' }]);
});

test('the services behind the app’s own tile addresses are known once their overlay is described', async () => {
  // The result isn't used: the call matters because it stores the service under `roads`, all that
  // the `arcgisdyn:` address carries.
  describeOverlay('roads', createArcgisServiceLayer('https://a/MapServer', { layers: 'show:1' }));
  expect(transformMapRequest('arcgisdyn:roads/3/1/2').url).toMatch(/^https:\/\/a\/MapServer\/export\?.*show%3A1$/);

  // A refusal is enough here: its status shows up in the error, and the requested address is read
  // from the recorded call.
  const fetch = vi.fn(async (_url: string) => new Response('', { status: 502 }));
  vi.stubGlobal('fetch', fetch);
  const { signal } = new AbortController();
  // Without a `_customId` the service is registered under the key less its prefix, so `custom:7`
  // is found as `7`.
  describeOverlay('custom:7', createTileLayer('', { _isWms: true, _wmsUrl: 'https://a/wms', _wmsLayers: 'land' }));
  await expect(fetchWmsTile('quarl-wms://7/3/1/2', signal)).rejects.toThrow('wms 502');
  expect(fetch.mock.calls[0][0]).toContain('LAYERS=land');
  // Nothing was described under 8, and the address after it lacks its third tile number; each
  // fails with an error of its own.
  await expect(fetchWmsTile('quarl-wms://8/3/1/2', signal)).rejects.toThrow('unknown wms');
  await expect(fetchWmsTile('quarl-wms://7/3/1', signal)).rejects.toThrow('bad wms tile url');
});
