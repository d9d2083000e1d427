/*
 * Checks what a basemap key is turned into, a style or the address of one, how deep its tiles go,
 * and when a style counts as built offline. The page's location and navigator are stubbed, so a
 * test decides for itself whether there is a network. The base layers are set up anew before each
 * test, because keys are looked up there.
 */
import { validateStyleMin } from '@maplibre/maplibre-gl-style-spec';
import type { StyleSpecification } from 'maplibre-gl';
import { beforeEach, expect, test, vi } from 'vitest';
import { offlineArchives } from '../../archives/archive-list';
import { makeArchiveRecord, makeVectorArchive } from '../../testing/archives';
import { rasterBaseUrls } from '../basemaps/basemap-table';
import { initBaseLayers } from '../basemaps/layer-catalogue';
import { registeredArchives } from '../renderer/registered-archives';
import { buildArchiveStyle } from './archive-style';
import { basemapMaxZoom, buildBasemapStyle } from './basemap-style';
import { commitStyleBuiltOffline, styleBuiltOffline } from './style-built-offline';

beforeEach(() => {
  vi.stubGlobal('location', { origin: 'https://app.example' });
  vi.stubGlobal('navigator', { onLine: true });
  initBaseLayers();
});

/**
 * The cast holds only for keys that give a style object; a vector basemap gives a string.
 */
const rasterSource = (key: string) => (buildBasemapStyle(key) as StyleSpecification).sources.baseRaster;

test('every raster basemap has a valid style with its own tiles', () => {
  // The key goes along as the message, so a failure names its basemap.
  for (const [key, tiles] of rasterBaseUrls()) {
    expect(validateStyleMin(buildBasemapStyle(key) as StyleSpecification), key).toEqual([]);
    expect(rasterSource(key)).toMatchObject({ tiles, maxzoom: basemapMaxZoom(key) });
  }
});

// Plain objects inherit a property called constructor, so a careless lookup would find something
// under that key. The prefixed keys matter because storedBaseKey lets them through unchecked.
test.each(['no-such-map', 'constructor', 'vector:no-such-style', 'archive:not-open'])(
  'the key %s is drawn with OpenStreetMap tiles',
  (key) => {
    expect(rasterSource(key)).toMatchObject({ tiles: rasterBaseUrls().get('osm') });
  },
);

test('a vector basemap gives the address of its style file', () => {
  expect(buildBasemapStyle('vector:vt-eclipse')).toBe('quarlstyle://styles/versatiles-eclipse.json');
  expect(basemapMaxZoom('vector:vt-eclipse')).toBe(14);
});

test('an open archive is drawn from its file', async () => {
  const record = makeArchiveRecord({ id: 'photo', tileType: 2, attribution: '<b>Survey</b>' });
  // Without a maximum zoom in the record the source falls back to 16, as expected below.
  Object.assign(record, { maxZoom: undefined });
  const photo = { id: 'photo', record, tileUrl: 'pmtiles://photo.pmtiles', isVector: false };
  const vector = makeVectorArchive({ vector_layers: [{ id: 'water' }] });
  registeredArchives().set('a1', vector);

  expect((await buildArchiveStyle(photo)).sources.baseRaster).toMatchObject({
    url: 'pmtiles://photo.pmtiles',
    maxzoom: 16,
    attribution: 'Survey',
  });
  const vectorStyle = await buildArchiveStyle(vector);
  expect(vectorStyle.sources.archive).toMatchObject({ url: 'pmtiles://a1.pmtiles' });
  expect(validateStyleMin(vectorStyle)).toEqual([]);
  // The open archive itself says 12. Once a record is in the list of offline archives, its 10
  // counts instead.
  expect(basemapMaxZoom('archive:a1')).toBe(12);
  offlineArchives().push(makeArchiveRecord({ maxZoom: 10 }));
  expect(basemapMaxZoom('archive:a1')).toBe(10);
});

// Building only notes the state of the network, and the commit makes it count. A second commit
// with no build in between must not clear it, or the return of the network would no longer rebuild
// the style.
test('a style built without a network counts from when it has loaded', () => {
  vi.stubGlobal('navigator', { onLine: false });
  buildBasemapStyle('osm');
  expect(styleBuiltOffline()).toBe(false);
  commitStyleBuiltOffline();
  expect(styleBuiltOffline()).toBe(true);
  commitStyleBuiltOffline();
  expect(styleBuiltOffline()).toBe(true);
});
