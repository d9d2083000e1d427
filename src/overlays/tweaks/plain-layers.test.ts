/*
 * Tests the layer definitions without a map. The layers of each tweak key are built on one vector
 * source and joined into a single list. That list is first put through the validator of the style
 * specification as a whole style, then its filters are run on handmade features to see which
 * layers would draw them.
 */
import { featureFilter, validateStyleMin } from '@maplibre/maplibre-gl-style-spec';
import { beforeEach, expect, test, vi } from 'vitest';
import { plainTweakLayers } from './plain-layers';
import { styleTweakKeys } from './tweak-choice';

// The layers are built anew inside each test, so the language has to be fixed before the test body
// runs.
beforeEach(() => vi.stubGlobal('navigator', { language: 'en' }));

const allLayers = () => styleTweakKeys.flatMap((tweak) => plainTweakLayers(tweak, 'tiles'));

/** The layers that draw such a feature. */
function drawnBy(sourceLayer: string, properties: Record<string, unknown>): string {
  // Type 1 is a point. The filters tested here read properties alone, so roads and borders can
  // pass as points too.
  const feature = { type: 1, properties } as const;
  // The ids come out in the order of the tweak keys and, within a tweak, from bottom to top, so
  // the expected strings also pin the drawing order.
  return allLayers()
    .filter((layer) => layer['source-layer'] === sourceLayer)
    .filter(({ filter }) => !filter || featureFilter(filter, 'filter').filter({ zoom: 14 }, feature as never))
    .map(({ id }) => id.replace('ql-', ''))
    .join(' ');
}

test('the renderer accepts all layers', () => {
  const sources = { tiles: { type: 'vector' as const, tiles: ['https://tiles.example/{z}/{x}/{y}'] } };
  const glyphs = 'https://fonts.example/{fontstack}/{range}.pbf';
  // The validator returns its errors as a list. Layers with a text field need the glyphs address
  // to pass.
  expect(validateStyleMin({ version: 8, glyphs, sources, layers: allLayers() })).toEqual([]);
});

test.each([
  ['streets', { kind: 'residential', surface: 'asphalt' }, 'minor-casing minor'],
  ['streets', { kind: 'residential', surface: 'gravel' }, 'offroad-casing offroad'],
  ['streets', { kind: 'primary' }, 'primary-casing primary'],
  ['streets', { kind: 'track', surface: 'asphalt' }, 'offroad-casing offroad'],
  ['streets', { kind: 'cycleway' }, 'trail-casing cycleway'],
  ['streets', { kind: 'path', surface: 'dirt' }, 'trail-casing trail'],
  ['street_labels', { kind: 'primary', ref: 'US 191' }, 'highway-shield primary-name'],
  ['boundaries', { admin_level: 2 }, 'border-country-casing border-country'],
  ['boundaries', { admin_level: 2, maritime: true }, ''],
  ['boundary_labels', { admin_level: 2 }, 'border-label'],
  ['boundary_labels', { admin_level: 4 }, 'border-label-state'],
  ['water_lines', { kind: 'river', tunnel: true }, ''],
  ['pois', { tourism: 'camp_site', name: '' }, 'camps-icon'],
  ['pois', { shop: 'bakery', name: 'Crumbs' }, 'biz-icon biz-label'],
])('a feature of %s with %j is drawn by: %s', (sourceLayer, properties, layers) => {
  expect(drawnBy(sourceLayer, properties)).toBe(layers);
});
