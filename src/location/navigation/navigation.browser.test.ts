/*
 * Drives the whole navigation feature in a browser page with a small map and checks what the user
 * would see. Positions go into the shared `gps` state and out to its listeners; the results are
 * read back from the bar's fields, the toast banner and the line data held by the map. Route
 * planning is driven by taps handed to the active tool, with `fetch` replaced, so each test
 * decides what the routing service answers and when. The page, the map and the units are set up
 * anew before each test, because the modules draw into them.
 */
import type { GeoJSONSource } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { destinationPoint } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { transientLayers } from '../../map/map-hooks';
import type { MapView } from '../../map/map-view';
import { finishActiveTool, handleToolMapClick, undoToolStep } from '../../objects/drawing/tool-control';
import { closeEditDialog, editingObject } from '../../objects/editor/edit-dialog';
import { eventually } from '../../testing/eventually';
import { fixAt } from '../../testing/geolocation';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { gps, gpsChangeListeners, gpsOffListeners, positionListeners } from '../position/gps-state';
import { receiveFix } from '../position/own-position';
import {
  navigateAlongLine,
  navigateRoute,
  navigateToPoint,
  setNavExpanded,
  start,
  startRoutePlan,
  stopNavigation,
} from './feature';

const home = { lat: 46.5, lng: 8 };
/**
 * Distances in the tests follow from this: from `east(200)` to `east(500)` it is 300 m, at a
 * bearing of 90°.
 */
const east = (metres: number): LatLng => destinationPoint(home, 90, metres);

let map: MapView;
beforeEach(async () => {
  showPageFrame();
  document.getElementById('map3d')?.remove();
  map = await showSmallMap();
  // The expected texts, such as "500 m" and "90°T", hold only with these settings.
  Object.assign(settings, { distUnit: 'metric', northRef: 'true', coordFormat: 'dd' });
  start();
});
afterEach(() => {
  removeSmallMap();
  document.body.replaceChildren();
});

/**
 * The position is stored before the listeners are told, because `updateNavigation` reads
 * `gps.ownPosition` and not what the listeners are given.
 */
function moveTo({ lat, lng }: LatLng, isFirst = false): void {
  gps.ownPosition = { _lat: lat, _lng: lng, getLatLng: () => ({ lat, lng }) };
  positionListeners.tell({ coords: { latitude: lat, longitude: lng, accuracy: 5 }, timestamp: Date.now() }, isFirst);
}

/**
 * Undefined when the element is not there, which is how a test sees that no toast is shown.
 */
const text = (id: string) => document.getElementById(id)?.textContent?.trim();
const isShown = () => document.getElementById('navBar')?.classList.contains('active');
const toast = () => text('qStatusBanner');
/**
 * Gives an empty list while the source or its feature does not exist, so it can be polled until
 * the line is drawn.
 */
const drawnLine = async (id: string) => {
  const data = await map.getSource<GeoJSONSource>(id)?.getData();
  const [feature] = (data as GeoJSON.FeatureCollection | undefined)?.features ?? [];
  return (feature?.geometry as GeoJSON.LineString | undefined)?.coordinates ?? [];
};

test('the bar leads to a point: by compass words, by turns as soon as there is a heading, and until it is reached', async () => {
  // Without a position nothing starts; the toast depends on `gpsMode`, which is why the same call
  // is made again once the mode is "locked".
  navigateToPoint(east(500), 'Car');
  expect([isShown(), toast()]).toEqual([false, 'Enable GPS first']);
  gps.gpsMode = 'locked';
  navigateToPoint(east(500), 'Car');
  expect([isShown(), toast()]).toEqual([false, 'Waiting for GPS fix…']);

  moveTo(home, true);
  navigateToPoint(east(500), 'Car');
  expect(isShown()).toBe(true);
  // There is no heading yet, so the word is the compass direction of 90°: "E".
  expect(['navName', 'navDist', 'navBearing', 'navDirection'].map(text)).toEqual(['Car', '500 m', '90°T', 'E']);
  // Facing north with the target at 90° makes a turn of 90 − 0 = 90°, to the right.
  gps.heading = 0;
  gpsChangeListeners.tell();
  expect(text('navDirection')).toBe('Turn right');
  moveTo(east(200));
  expect(['navDist', 'navDistSm'].map(text)).toEqual(['300 m', '300 m']);
  expect(await drawnLine('gl-nav')).toHaveLength(2);

  // Without a position nothing may seem to be true.
  gps.ownPosition = null;
  // Only the guidance is dropped, not the target: the next position carries on, 500 − 300 = 200 m
  // away, without a new call of `navigateToPoint`.
  gpsOffListeners.tell(true, true);
  expect(['navDist', 'navBearing'].map(text)).toEqual(['–', '–']);
  moveTo(east(300), true);
  expect(text('navDist')).toBe('200 m');

  // At 5 m from the target the user counts as arrived, which closes the bar and takes the line off
  // the map.
  moveTo(east(495));
  expect([isShown(), toast()]).toEqual([false, 'Arrived at destination: Car']);
  expect(map.getSource('gl-nav')).toBeUndefined();
});

test('what an old position tells is grey and has its time, until a new one comes', () => {
  // `setTimeout` is faked along with `Date`, since the bar has to change through the passing of
  // time alone, with no new position.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: new Date('2026-05-01T14:05:01') });
  // The font weight stands for the whole look of an old position, which hangs on the class
  // `is-old`.
  const look = () =>
    ['navDist', 'navBearing'].map((id) => getComputedStyle(document.getElementById(id) as Element).fontWeight);
  receiveFix(fixAt(home.lat, home.lng), 'watch');
  navigateToPoint(east(500), 'Car');
  const live = look();
  vi.advanceTimersByTime(44_000);
  expect(look()).toEqual(live);
  // Now 50 s have passed and it is 14:05:51. After 44 s the position still counted as fresh.
  vi.advanceTimersByTime(6000);
  expect(look()).not.toEqual(live);
  expect(['navDist', 'navAge', 'navAgeSm'].map(text)).toEqual(['500 m', 'Position from 14:05', 'Position from 14:05']);
  expect(getComputedStyle(document.getElementById('navCoord') as Element).display).toBe('none');
  receiveFix(fixAt(home.lat, home.lng), 'watch');
  expect(look()).toEqual(live);
  expect(text('navAge')).toBe('');
  vi.useRealTimers();
});

test('someone at the end of a track is led back to its start', () => {
  moveTo(east(1100), true);
  // The user stands on the last point and 1100 m from the first, so the line is turned round: 1.10
  // km to go, towards the west.
  const track = [home, east(400), east(1100)];
  navigateAlongLine(track, 'Track');
  expect(['navDist', 'navBearing'].map(text)).toEqual(['1.10 km', '270°T']);
  // The reversal must happen in a copy; the caller's track keeps its order.
  expect(track[0]).toBe(home);
  setNavExpanded(false);
  expect(document.getElementById('navBar')?.className).not.toContain('nav-open');
  stopNavigation();
  expect(isShown()).toBe(false);
});

test('leaving a followed route buzzes at most every 15 s, and never before the user was on it', () => {
  const vibrate = vi.spyOn(navigator, 'vibrate').mockReturnValue(true);
  vi.useFakeTimers({ toFake: ['Date'] });
  navigateRoute([east(0), east(1000)]);
  // Points north of the route's middle, so their distance from the route is about `metres`.
  const off = (metres: number) => destinationPoint(east(500), 0, metres);
  moveTo(off(3000), true);
  moveTo(off(3000));
  expect(vibrate).not.toHaveBeenCalled();
  // 10 m puts the user on the route, 58 m is within the 60 m allowed, 63 m buzzes, and 70 m is
  // silent because the last buzz was less than 15 s ago.
  for (const metres of [10, 58, 63, 70]) moveTo(off(metres));
  expect(vibrate).toHaveBeenCalledExactlyOnceWith(400);
  // One millisecond more than the interval, as the time passed has to be greater than 15 000 ms.
  vi.advanceTimersByTime(15_001);
  moveTo(off(70));
  expect(vibrate).toHaveBeenCalledTimes(2);
});

/**
 * Builds a new `Response` for each call, because a body can be read only once.
 */
const answerWith = (body: string) => vi.fn(async (_url: string, _options: RequestInit) => new Response(body));
const routeOf = (...coordinates: number[][]) =>
  JSON.stringify({ type: 'FeatureCollection', features: [{ geometry: { type: 'LineString', coordinates } }] });

test('a planned route follows trails, is straight without them, and is there after a change of the basemap', async () => {
  services.trailRouting = 'https://routing.test';
  const trail = [
    [8, 46.5, 1200],
    [8.005, 46.51, 1300],
    [8.01, 46.5, 1250],
  ];
  const ask = answerWith(routeOf(...trail));
  vi.stubGlobal('fetch', ask);
  await startRoutePlan();
  // Done without waypoints only shows a toast. The tool stays active, so the taps that follow
  // still reach it.
  await finishActiveTool();
  expect(toast()).toBe('Add at least two waypoints before saving the route');
  handleToolMapClick({ latlng: home });
  handleToolMapClick({ latlng: { lat: 46.5, lng: 8.01 } });
  // Two taps alone would draw two points; the third shows that the trail has replaced the straight
  // line.
  await eventually(async () => expect(await drawnLine('gl-route')).toHaveLength(3));
  expect(decodeURIComponent(ask.mock.calls[0][0])).toBe(
    'https://routing.test/brouter?lonlats=8.000000,46.500000|8.010000,46.500000&profile=hiking-mountain&alternativeidx=0&format=geojson',
  );
  // The layer goes before its source, since the map doesn't remove a source that a layer still
  // uses. The route must then come back from the module's state.
  map.removeLayer('gl-route-line');
  map.removeSource('gl-route');
  transientLayers.tell();
  expect(await drawnLine('gl-route')).toHaveLength(3);

  // A page of HTML with status 200 is an answer but no route, so the message is that no trail was
  // found, not that loading failed.
  vi.stubGlobal('fetch', answerWith('<!doctype html>'));
  handleToolMapClick({ latlng: { lat: 46.5, lng: 8.02 } });
  await eventually(() => expect(toast()).toContain('No trail was found'));
  expect(map.getPaintProperty('gl-route-line', 'line-dasharray')).toEqual([6, 5]);
  expect(text('drawingStatus')).toContain('3 waypoints — Done to save the route, Exit to discard');
  await finishActiveTool();
  expect(editingObject()).toMatchObject({ type: 'line', name: 'Planned route', color: '#2563eb' });
  expect(editingObject()?.latlngs).toHaveLength(3);
  expect(map.getSource('gl-route')).toBeUndefined();
  closeEditDialog();
});

test('a route that is straight because no trails could be loaded says so, once until trails come again', async () => {
  services.trailRouting = 'https://routing.test';
  const ask = vi.fn(async (): Promise<Response> => {
    throw new TypeError('Failed to fetch');
  });
  vi.stubGlobal('fetch', ask);
  const message = 'Trails could not be loaded, so the route is straight.';
  const tapAt = (lng: number) => handleToolMapClick({ latlng: { lat: 46.5, lng } });
  // Takes the banner away, so that a later toast can be told from an earlier one.
  const clear = () => document.getElementById('qStatusBanner')?.remove();
  await startRoutePlan();
  tapAt(8);
  tapAt(8.01);
  await eventually(() => expect(toast()).toBe(message));
  clear();
  tapAt(8.02);
  // The same failure again is silent, so the test waits for the second request instead of a toast.
  await eventually(() => expect(ask).toHaveBeenCalledTimes(2));
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  tapAt(8.03);
  expect(toast()).toBeUndefined();
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(true);
  ask.mockImplementation(async () => new Response(routeOf([8, 46.5], [8.02, 46.51], [8.03, 46.5])));
  tapAt(8.04);
  // Five waypoints are set by now, so a line of three points can only be the answer. That success
  // also makes the next failure worth telling again.
  await eventually(async () => expect(await drawnLine('gl-route')).toHaveLength(3));
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  tapAt(8.05);
  expect(toast()).toBe(message);
});

test('the newest answer of the routing service counts, and none after the route has been undone', async () => {
  services.trailRouting = 'https://routing.test';
  const answers: ((body: string) => void)[] = [];
  // This `fetch` ignores the abort signal, so outdated answers do arrive and the planner itself
  // has to drop them.
  vi.stubGlobal('fetch', () => new Promise((resolve) => answers.push((body) => resolve(new Response(body)))));
  await startRoutePlan();
  // The first tap asks nothing: `answers[0]` belongs to two waypoints and `answers[1]` to three.
  for (const lng of [8, 8.01, 8.02]) handleToolMapClick({ latlng: { lat: 46.5, lng } });
  answers[1](routeOf([8, 46.5], [8.01, 46.51], [8.015, 46.51], [8.02, 46.5]));
  await eventually(async () => expect(await drawnLine('gl-route')).toHaveLength(4));
  answers[0](routeOf([8, 46.5], [8.01, 46.5]));
  // Nothing should happen here, so there is no change to wait for, only a short time to let pass.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(await drawnLine('gl-route')).toHaveLength(4);
  // Three waypoints become two, which sends the request behind `answers[2]`, and then one, which
  // aborts it.
  undoToolStep();
  undoToolStep();
  answers[2](routeOf([8, 46.5], [8.01, 46.5]));
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(map.getSource('gl-route')).toBeUndefined();
});
