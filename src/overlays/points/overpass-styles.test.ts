/*
 * Validates the layers of all styles together against the MapLibre style specification, over one
 * empty GeoJSON source.
 */
import { validateStyleMin } from '@maplibre/maplibre-gl-style-spec';
import { expect, test } from 'vitest';
import { overpassStyles } from './overpass-styles';

test('the renderer accepts the layers of all points', () => {
  const sources = { points: { type: 'geojson' as const, data: { type: 'FeatureCollection' as const, features: [] } } };
  const layers = Object.values(overpassStyles).flatMap((style) => style.layers('points'));
  // The specification demands a glyphs address wherever a layer draws text.
  const glyphs = 'https://fonts.example/{fontstack}/{range}.pbf';
  expect(validateStyleMin({ version: 8, glyphs, sources, layers })).toEqual([]);
});
