/*
 * Runs the measuring tools against a real map in the browser. Tools are started by the names of
 * their page actions and get their clicks through `handleToolMapClick`. The outcome is read from
 * the texts in the page and from the data in the map's sources. Each test gets its own page frame
 * and map, with units and north set anew, since the expected texts depend on them. For the tapped
 * point, positions are made up and told to the same listeners that the feature uses.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { LatLng } from '../../core/geo/lat-lng';
import { settings } from '../../core/settings/settings';
import { transientLayers } from '../../map/map-hooks';
import type { MapView } from '../../map/map-view';
import { finishTool, handleToolMapClick, updateDrawingReadout } from '../../objects/drawing/tool-control';
import { activeTool } from '../../objects/drawing/tool-state';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { addPageActions, runPageAction } from '../../ui/page-actions';
import { quarlUndo } from '../../ui/undo-banner';
import { gps, gpsOffListeners, positionListeners } from '../position/gps-state';
import * as measure from './feature';
import { showTapMeasure } from './tap-measure';

// Makes the exports of the feature known by name, for `runPageAction` as well as for the button
// that dismisses a result.
addPageActions(measure);

let map: MapView;
beforeEach(async () => {
  showPageFrame();
  document.getElementById('map3d')?.remove();
  map = await showSmallMap();
  Object.assign(settings, { distUnit: 'metric', areaUnit: 'metric-ha', northRef: 'magnetic' });
});
afterEach(() => {
  removeSmallMap();
  document.body.replaceChildren();
});

/**
 * Undefined while the bar is hidden, which is how the tests see that no result is shown.
 */
const shownText = () => document.querySelector('#measureLive:not([hidden]) .ml-text')?.textContent;
const barText = () => document.querySelector('#drawingStatus .drawing-bar-text')?.textContent;
/**
 * From a to b is 0.01° of latitude, about 1.11 km. From b to c is 0.01° of longitude, which at
 * this latitude is only 765 m.
 */
const a = { lat: 46.5, lng: 8 };
const b = { lat: 46.51, lng: 8 };
const c = { lat: 46.51, lng: 8.01 };
const click = (...points: LatLng[]) => {
  for (const latlng of points) handleToolMapClick({ latlng });
};
/**
 * Counts numbers, not points: `flat` takes the pairs apart, so a line of three points gives 6. A
 * source that doesn't exist gives 0.
 */
const drawnPoints = async (source: string) => {
  const data = (await map.getSource<import('maplibre-gl').GeoJSONSource>(source)?.getData()) as
    | GeoJSON.FeatureCollection
    | undefined;
  return data?.features.flatMap(({ geometry }) => (geometry as GeoJSON.LineString).coordinates).flat().length ?? 0;
};

test('a distance is shown while it grows, and stays on the map until it is dismissed', async () => {
  await runPageAction('measureDistance');
  expect(barText()).toBe('Click to add points · Double-click to finish');
  click(a, b);
  expect(shownText()).toBe('Distance: 1.11 km');
  updateDrawingReadout(c);
  expect(barText()).toMatch(/^Seg: 765 m {2}Total: 1\.88 km {2}MN: \d+° {2}TN: 90°$/);
  click(c, c); // a double click
  finishTool();
  expect([activeTool(), shownText()]).toEqual([null, 'Total distance: 1.88 km']);

  map.removeLayer('gl-measure-line'); // as a new style does
  map.removeSource('gl-measure');
  transientLayers.tell();
  await eventually(async () => expect(await drawnPoints('gl-measure')).toBe(6));

  await runPageAction('dismissMeasure');
  expect(shownText()).toBeUndefined();
  await eventually(async () => expect(await drawnPoints('gl-measure')).toBe(0));
});

// The second click on a is skipped, c ends the measurement, and b comes when no tool is active any
// more. The distance is therefore that from a to c.
test('two points give the bearing from every north, the chosen one first', async () => {
  await runPageAction('measureBearing');
  click(a, a, c, b);
  expect(activeTool()).toBeNull();
  expect(shownText()).toMatch(/^Magnetic: 3\d\.\d° {2}\| {2}True: 34\.5° {2}\| {2}Grid: 35\.\d°\nDistance: 1\.35 km$/);
});

// Half of a square with sides of 0.01°, or 1.11 km, at the equator: about 0.62 km², which is 62
// ha. Taken the long way round, the side would span almost 360°.
test('an area across the date line is as large as elsewhere', async () => {
  await runPageAction('measureArea');
  click({ lat: 0, lng: 179.995 }, { lat: 0.01, lng: 179.995 }, { lat: 0.01, lng: -179.995 });
  finishTool();
  expect(shownText()).toBe('Area: 62.0 ha');
});

test('a measurement that is too short leaves nothing; one that is left can be had back', async () => {
  await runPageAction('measureDistance');
  click(a);
  finishTool();
  expect([activeTool(), shownText()]).toEqual([null, undefined]);

  await runPageAction('measureDistance');
  click(a, b);
  await runPageAction('dismissMeasure');
  expect([activeTool(), shownText()]).toEqual([null, undefined]);
  await quarlUndo();
  expect([activeTool(), shownText()]).toEqual(['measure-dist', 'Distance: 1.11 km']);
});

test('a tapped point is measured from the user, who walks on', () => {
  const standAt = (point: LatLng) => {
    // Set before the listeners are told, since the label reads the position from `gps` and not
    // from the event.
    gps.ownPosition = { _lat: point.lat, _lng: point.lng, getLatLng: () => point };
    positionListeners.tell({ coords: { latitude: point.lat, longitude: point.lng }, timestamp: 0 } as never, false);
  };
  const label = () => document.querySelector('.tapm-txt')?.textContent;
  settings.northRef = 'true';
  showTapMeasure(b);
  expect(label()).toBeUndefined();
  standAt(a);
  showTapMeasure(b);
  expect(label()).toBe('0°T  1.11 km');
  standAt({ lat: 46.505, lng: 8 });
  expect(label()).toBe('0°T  556 m');
  gpsOffListeners.tell(true, true);
  expect(label()).toBeUndefined();
});
