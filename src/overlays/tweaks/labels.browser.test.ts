/*
 * Runs the label and park tweaks on a real small map in the browser. Each test writes the
 * settings, applies them as the app would, and then looks at the sources, layers, images and drawn
 * features of the map. Archives and tiles arrive later, so what depends on them is awaited with
 * `eventually`. The map is made anew for each test and removed after it.
 */
import { addProtocol } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { registerPmtilesProtocol } from '../../archives/archive-reader';
import { getErrorLog } from '../../core/error-log';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { markMapReady } from '../../map/map-ready';
import type { MapView } from '../../map/map-view';
import '../../objects/layers/pin-images';
import { eventually } from '../../testing/eventually';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { applyStyleTweaks } from './apply-tweaks';
import { styleTweakGroups } from './catalogue';
import { styleTweakKeys } from './tweak-choice';

let map: MapView;
// The protocol is registered first, so that it is there when a tweak adds a source that reads from
// an archive.
beforeEach(async () => {
  registerPmtilesProtocol({ addProtocol });
  map = await showSmallMap();
  markMapReady();
});
afterEach(() => {
  vi.restoreAllMocks();
  removeSmallMap();
});

/**
 * Every key that is not named goes into the list of those switched off, so the outcome does not
 * hang on what an earlier test left in the settings.
 */
const turnOn = (...tweaks: string[]) => {
  settings.styleTweaks = tweaks;
  settings.styleTweaksOff = styleTweakKeys.filter((key) => !tweaks.includes(key));
  applyStyleTweaks();
};
/**
 * A layer that is not there yet gives an empty list, which lets a waiting expectation simply try
 * again.
 */
const namesOf = (layer: string) =>
  map.getLayer(layer) ? map.queryRenderedFeatures({ layers: [layer] }).map(({ properties }) => properties.name) : [];

test('names come when their archive is there, and after a failure the next time', async () => {
  // Only the first request fails; later ones go through to the real `fetch`.
  const fetching = vi.spyOn(window, 'fetch').mockRejectedValueOnce(new Error('cut off'));
  turnOn('placenames');
  await eventually(() => expect(getErrorLog()).toMatchObject([{ where: 'labels', message: 'Error: cut off' }]));
  turnOn('placenames');
  turnOn('placenames');
  map.jumpTo({ center: [7.45, 46.95], zoom: 10 });
  await eventually(() => expect(namesOf('ql-labels-place-capital-dot')).toEqual(['Bern']));
  // Three calls make two requests: the one that failed, and one that the two calls in a row share.
  expect(fetching.mock.calls.filter(([url]) => String(url).endsWith('labels.pmtiles'))).toHaveLength(2);
  turnOn();
  expect(map.getSource('ql-labels-pmt')).toBeUndefined();
});

test('the map gets the icons that it asks for', async () => {
  turnOn('oceannames');
  map.jumpTo({ center: [-4.5, 45], zoom: 6 });
  await eventually(() => expect(map.hasImage('ql-ico-sea-bay')).toBe(true));
  await eventually(() => expect(namesOf('ql-labels-ocean-water-icon')).toEqual(['Bay of Biscay']));
});

test('parks are offered where the deployment has them, and lie below the roads', async () => {
  const isOffered = () => styleTweakGroups().some(({ entries }) => entries.some(({ key }) => key === 'parks'));
  expect(isOffered()).toBe(false);
  // Only the presence and order of the layers are checked below, not what they draw, so the
  // archive of labels serves here too.
  services.parkArchive = '/data/labels.pmtiles';
  expect(isOffered()).toBe(true);
  turnOn('parks', 'highways');
  await eventually(() => expect(map.getLayer('ql-parks-label')).toBeDefined());
  // The order runs from bottom to top. Index 0 is skipped, and the next three show both park
  // layers beneath the first road layer.
  expect(map.getLayersOrder().slice(1, 4)).toEqual(['ql-parks-fill', 'ql-parks-line', 'ql-primary-casing']);
});
