/*
 * Checks what the layer objects hold and answer without a map: the features gathered in an
 * overlay, the defaults of a tile layer and the options of an ArcGIS layer.
 */
import type { Feature, FeatureCollection } from 'geojson';
import { expect, test } from 'vitest';
import { createArcgisServiceLayer, createGeoJsonOverlay, createTileLayer } from './layer-objects';

const feature = (name: string): Feature => ({
  type: 'Feature',
  geometry: { type: 'Point', coordinates: [0, 0] },
  properties: { name },
});
const collection = (name: string): FeatureCollection => ({ type: 'FeatureCollection', features: [feature(name)] });

test('features are added to those that an overlay has; anything but a collection is ignored', () => {
  const overlay = createGeoJsonOverlay();
  const first = collection('a');
  // The first collection is stored as it is; the second makes a new object, so the caller's
  // `first` keeps its single feature.
  overlay.addData(first).addData(collection('b')).addData(feature('c'));
  expect(overlay._geoJson?.features.map(({ properties }) => properties?.name)).toEqual(['a', 'b']);
  expect(first.features).toHaveLength(1);
});

test('a layer object answers as if it had loaded', async () => {
  // An explicit `undefined` overwrites the default of 1 when the options are spread, so
  // `getOpacity` has to fall back itself.
  const layer = createTileLayer('', { opacity: undefined });
  expect(layer.getOpacity()).toBe(1);
  // Passes only if the listener is called; otherwise the promise stays pending until the test
  // times out.
  await new Promise<void>((resolve) => layer.once('load', resolve));
});

test('an ArcGIS layer keeps its drawing as text', () => {
  expect(createArcgisServiceLayer('https://host', { drawing: [{ id: 1 }] })).toMatchObject({
    _url: '',
    options: { _isArcgisDynamic: true, _arcgisService: 'https://host', _arcgisDrawing: '[{"id":1}]', maxZoom: 22 },
  });
});
