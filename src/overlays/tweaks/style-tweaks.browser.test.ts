/*
 * Checks the style tweaks against a real small map and the shared settings. Each case writes which
 * tweaks are on and off, applies them, and then reads layers, sources and properties back from the
 * map. The map is made anew before each test and taken away after it, so layers don't leak from
 * one case to the next.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { settings } from '../../core/settings/settings';
import { addStyleLayer } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import type { MapView } from '../../map/map-view';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { applyStyleTweaks } from './apply-tweaks';
import { activeStyleTweaks, styleTweakKeys } from './tweak-choice';
import { addTweakLayers } from './tweak-layers';

let map: MapView;
beforeEach(async () => {
  map = await showSmallMap();
});
afterEach(removeSmallMap);

/**
 * Names every other key as switched off, because the core tweaks are on unless they are in
 * `styleTweaksOff`. With no arguments, all tweaks are therefore off.
 */
const turnOn = (...tweaks: string[]) => {
  settings.styleTweaks = tweaks;
  settings.styleTweaksOff = styleTweakKeys.filter((key) => !tweaks.includes(key));
  applyStyleTweaks();
};
/**
 * With `null` as the level the layer gets no filter, so it stands for one line layer that draws
 * borders of all levels.
 */
const line = (id: string, adminLevel: number | null, visibility: 'visible' | 'none' = 'visible') =>
  map._nativeAddLayer({
    id,
    type: 'line',
    source: 'borders',
    'source-layer': 'boundaries',
    layout: { visibility },
    ...(adminLevel ? { filter: ['all', ['==', 'admin_level', adminLevel], ['!=', 'maritime', 1]] } : {}),
  });

test('tweaks lie below the basemap’s labels and all that the app draws, and areas below lines below labels', () => {
  turnOn();
  // The shape is added before the overlay but is expected above it, so the order must come from
  // the floors and not from the order of adding.
  addStyleLayer(map, { id: 'polys3d-fill', type: 'background' }, floors.shapes);
  addStyleLayer(map, { id: 'gl-ov-x', type: 'background' }, floors.overlays);
  turnOn('trails', 'traillabels', 'water');
  const order = map.getLayersOrder().join();
  const water = 'ql-water-ocean,ql-water-fill,ql-water-shore';
  const trails = 'ql-trail-casing,ql-trail,ql-cycleway';
  expect(order).toBe(`base,${water},${trails},ql-traillabel,ql-water-label,gl-ov-x,polys3d-fill`);

  // The trails stay on while water goes and rivers come, so the river layers must find their place
  // beneath layers that are already there.
  turnOn('trails', 'traillabels', 'rivers');
  expect(map.getLayersOrder().join()).toBe(
    `base,ql-river-casing,ql-river,ql-stream,${trails},ql-traillabel,gl-ov-x,polys3d-fill`,
  );
  turnOn();
  expect(map.getLayersOrder().join()).toBe('base,gl-ov-x,polys3d-fill');
});

test('a source goes with its last tweak', () => {
  turnOn('oceannames', 'placenames');
  // The source needs the `ql-` prefix too, since `removeTweakLayers` leaves other sources on the
  // map.
  map.addSource('ql-names', { type: 'geojson', data: { type: 'FeatureCollection', features: [] } });
  addTweakLayers('oceannames', [{ id: 'ql-seas', type: 'symbol', source: 'ql-names' }]);
  addTweakLayers('placenames', [{ id: 'ql-towns', type: 'circle', source: 'ql-names' }]);
  // `ql-seas` goes, but `ql-towns` still draws from the source, so the source must outlive this
  // step.
  turnOn('placenames');
  expect([map.getLayer('ql-seas'), map.getSource('ql-names')]).toEqual([undefined, expect.anything()]);
  turnOn();
  expect(map.getSource('ql-names')).toBeUndefined();
});

test('the basemap’s borders give way to the tweak’s, but not those of counties, and come back', () => {
  map.addSource('borders', { type: 'vector', tiles: ['test-tiles://{z}/{x}/{y}'] });
  line('countries', 2);
  line('states-casing', 4);
  line('counties', 6);
  line('all', null);
  line('hidden', 2, 'none');
  const visible = () =>
    ['countries', 'states-casing', 'counties', 'all', 'hidden'].filter(
      (id) => map.getLayoutProperty(id, 'visibility') !== 'none',
    );
  turnOn('borders');
  // A second pass over borders that have already given way must lead to the same result as one.
  applyStyleTweaks();
  expect(visible()).toEqual(['counties', 'all']);
  expect(map.getPaintProperty('states-casing', 'line-width')).toBe(3.6);
  turnOn();
  // `hidden` was invisible before the tweak came, so it must not be shown when the tweak goes.
  expect(visible()).toEqual(['countries', 'states-casing', 'counties', 'all']);
});

test('what the user turned on comes first, and what was turned off stays off', () => {
  // `gone` is no known key and is dropped, `contours` is in both lists and off wins, and `water`
  // is core but turned off. `borders` is core as well, yet comes before `allroads` because it was
  // chosen, and is listed once.
  Object.assign(settings, { styleTweaks: ['contours', 'gone', 'borders'], styleTweaksOff: ['water', 'contours'] });
  expect(activeStyleTweaks().join(' ')).toBe(
    'borders allroads highways rivers trails offroad traillabels oceannames placenames',
  );
});
