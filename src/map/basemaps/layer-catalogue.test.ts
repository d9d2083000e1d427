/*
 * Asks the catalogue which basemap a key stands for, whether it may be saved and whose credits it
 * shows. Before each test the registry is filled; a test may then set the basemap on show, the
 * last online one, a saved map or fetched credits. These lie in shared module state, and the
 * expected answers rely on nothing being left from the test before.
 */
import { beforeEach, expect, test } from 'vitest';
import { offlineArchives } from '../../archives/archive-list';
import type { ArchiveRecord } from '../../archives/archive-record';
import { baseLayerNames, rasterBaseUrls, vectorBasemaps } from './basemap-table';
import { setGoogleCopyright } from './google-copyright';
import {
  attributionShortName,
  baseAttributionText,
  baseLayers,
  getBaseLayerObject,
  initBaseLayers,
  isKnownSourceKey,
  offlineBlockMessage,
  resolveSourceBaseKey,
  setCurrentBase,
  setLastOnlineBaseKey,
} from './layer-catalogue';

beforeEach(initBaseLayers);

test('there are 73 raster and 9 vector basemaps, each with a name and tiles', () => {
  expect(baseLayers.size).toBe(73);
  expect(vectorBasemaps.size).toBe(9);
  // Repeats survive the sorting, so a missing name, a name without a basemap and a key in both
  // tables would each fail.
  expect([...baseLayerNames.keys()].sort()).toEqual([...baseLayers.keys(), ...vectorBasemaps.keys()].sort());
  expect([...rasterBaseUrls().keys()].sort()).toEqual([...baseLayers.keys()].sort());
  for (const [key, [url]] of rasterBaseUrls()) {
    // No placeholder may come before the zoom or the box, so `{s}` in the host fails. Row and
    // column may stand in either order, and a suffix may follow.
    expect(url, key).toMatch(
      /^(https|quarl-google|quarl-keyed):\/\/[^{}]+(\{z\}\/\{[xy]\}\/\{[xy]\}|\{bbox-epsg-3857\})/,
    );
    expect(baseLayers.get(key)?.options.attribution, key).toBeTruthy();
  }
});

test('the keyed basemaps follow the Google hybrid one in the registry, and the chart comes last in the picker', () => {
  const keys = [...baseLayers.keys()];
  // A `Map` keeps the order of insertion: the keyed basemaps go in as soon as `googleHybrid` is
  // set, at index 9, and so push back all later ones.
  expect(keys.slice(8, 12)).toEqual(['googleSatellite', 'googleHybrid', 'googleRoadmap', 'googleTerrain']);
  expect(keys[62]).toBe('usgsImagery');
  expect([...rasterBaseUrls().keys()].at(-1)).toBe('faaSectional');
});

// `constructor` would be found on a plain object by inheritance, but not in a `Map`.
test.each([
  [undefined, false],
  ['', false],
  ['constructor', false],
  ['vector:nothing', false],
  ['archive:a', false],
  ['osm', true],
  ['vector:vt-eclipse', true],
])('%s is an online basemap: %s', (key, expected) => {
  expect(isKnownSourceKey(key)).toBe(expected);
});

const raster = { tileType: 2, tileTypeName: 'png' };

// The rows follow the order of the fallbacks. `gone` is no known key, so the name decides. "USGS
// Topographic" begins with "USGS Topo", but no " · " follows, so no name matches and the last
// online basemap is taken.
test.each<[string, Partial<ArchiveRecord>, string]>([
  ['its record', { ...raster, name: 'USGS Topo · Alps', sourceMeta: { sourceKey: 'topo' } }, 'topo'],
  ['its name', { ...raster, name: 'USGS Topo · Alps', sourceMeta: { sourceKey: 'gone' } }, 'usgsTopoBase'],
  ['the whole name before the dot', { ...raster, name: 'USGS Imagery + Topo · Alps' }, 'usgsImageryTopo'],
  ['its vector tiles', { tileType: 1, name: 'Alps' }, 'vector:vt-eclipse'],
  ['the basemap left last', { ...raster, name: 'USGS Topographic' }, 'cyclosm'],
])('the source of a saved map is found by %s', (_by, record, expected) => {
  // The rows share the id `a` and the first match wins, so a record left from an earlier row would
  // answer for this one.
  offlineArchives().push({ id: 'a', ...record } as ArchiveRecord);
  setLastOnlineBaseKey('cyclosm');
  expect(resolveSourceBaseKey('archive:a')).toBe(expected);
});

test('a saved map of unknown source counts as the default basemap when no online one was shown', () => {
  expect(resolveSourceBaseKey('archive:missing')).toBe('vector:vt-eclipse');
  expect(resolveSourceBaseKey('anything')).toBe('anything');
});

test('only the maps of Google refuse to be saved', () => {
  const refused = [...baseLayers.keys()].filter((key) => offlineBlockMessage(key));
  expect(refused).toEqual(['googleSatellite', 'googleHybrid', 'googleRoadmap', 'googleTerrain']);
});

test('the layer of a vector basemap on show is known although the registry has none', () => {
  setCurrentBase('vector:vt-shadow');
  // Without an argument the key on show is looked up, which gives the record made by
  // `setCurrentBase`.
  expect(getBaseLayerObject()).toEqual({ _onMap: true, _visible: true });
  expect(getBaseLayerObject('osm')).toBe(baseLayers.get('osm'));
});

test("Google's credits hold only for the basemap for which they were fetched", () => {
  setGoogleCopyright('Map data ©2030 Google', 'googleHybrid');
  setCurrentBase('googleHybrid');
  expect(baseAttributionText()).toBe('Map data ©2030 Google');
  setCurrentBase('googleSatellite');
  expect(baseAttributionText()).toBe('© Google');
});

test.each([
  ['topo', 'OpenStreetMap'],
  ['vtSatellite', 'VersaTiles'],
  ['natgeo', 'Esri'],
  ['faaSectional', 'FAA'],
])('the credits of %s are shortened to %s', (key, expected) => {
  setCurrentBase(key);
  expect(attributionShortName(baseAttributionText())).toBe(expected);
});

// "Tiles  Geo-Shop 24" loses its double space, then the leading "Tiles", and the first word left
// is "Geo-Shop". "Tileset" stays whole because the prefix must end at a word boundary.
test.each([
  ['Tiles  Geo-Shop 24', 'Geo-Shop'],
  ['Tileset Company', 'Tileset'],
  ['<b>©</b> Łódź maps', 'Łódź'],
  [' <br> ', ''],
])('the credits "%s" are shortened to "%s"', (text, expected) => {
  expect(attributionShortName(text)).toBe(expected);
});
