import type { Feature } from 'geojson';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getErrorLog } from '../../core/error-log';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { switchOverlay } from '../../map/overlays/overlay-switch';
import { eventually } from '../../testing/eventually';
import { initOverlayLayers } from '../overlay-layers';
import { loadFireHotspots } from './fire-detections';
import { feedLayer } from './load-feed';
import { loadAvalancheForecast, loadEarthquakes, loadReservations, loadWildfirePerimeters } from './public-feeds';

let requests: string[];
let answers: Response[];
let moveMap: (west: number, south: number, size?: number) => void;

const second = 1000; // ms
const answer = (...properties: object[]) =>
  Response.json({ type: 'FeatureCollection', features: properties.map((one) => ({ properties: one })) });
const featuresOf = (key: string) => feedLayer(key)?._geoJson?.features ?? [];
const shown = (key: string) => featuresOf(key).map(({ properties }: Feature) => properties?.id);
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const messages = () => document.getElementById('qStatusBanner')?.textContent;

/** The map shows a square degree, unless a test says otherwise. */
beforeEach(() => {
  vi.useFakeTimers();
  let listener = () => {};
  let [west, south, size] = [10, 40, 1];
  const bounds = {
    getWest: () => west,
    getSouth: () => south,
    getEast: () => west + size,
    getNorth: () => south + size,
  };
  const map = {
    getBounds: () => bounds,
    triggerRepaint: () => {},
    getLayersOrder: () => [],
    on: (_: string, run: () => void) => (listener = run),
  };
  setCurrentMap(map as unknown as MapView);
  moveMap = (...place) => {
    [west, south, size = 1] = place;
    listener();
  };
  initOverlayLayers();
  requests = [];
  answers = [];
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url) => {
    requests.push(String(url));
    const next = answers.shift();
    if (!next) throw new TypeError('Failed to fetch');
    return next;
  });
});
afterEach(() => {
  vi.useRealTimers();
  setCurrentMap(undefined as never);
  document.getElementById('qStatusBanner')?.remove();
});

test('earthquakes are loaded again after five minutes, and stay while the service fails', async () => {
  switchOverlay('earthquakes', true);
  answers = [answer({ id: 1, mag: 5 }), answer({ id: 2 })];
  await loadEarthquakes();
  expect(featuresOf('earthquakes')[0].properties).toEqual({
    id: 1,
    mag: 5,
    fillColor: '#ef4444',
    stroke: '#ffffff',
    radius: 15,
    _popup: { id: 1, mag: 5 },
  });
  await pass(299 * second);
  await loadEarthquakes();
  expect(shown('earthquakes')).toEqual([1]);
  await pass(second);
  await loadEarthquakes();
  expect(shown('earthquakes')).toEqual([2]);

  await pass(300 * second);
  answers = [new Response('', { status: 503 }), Response.json({ error: 'no such layer' }), answer({ id: 3 })];
  await loadEarthquakes();
  expect(messages()).toBe('The earthquake feed is busy, try again in a minute');
  expect(getErrorLog()).toEqual([]);
  await loadEarthquakes();
  expect(messages()).toBe('Could not load earthquakes (offline?)');
  expect(getErrorLog()).toMatchObject([{ where: 'earthquakes-load' }]);
  expect(shown('earthquakes')).toEqual([2]);
  await loadEarthquakes();
  expect(shown('earthquakes')).toEqual([3]);

  await pass(300 * second);
  answers = [new Response('', { status: 503, statusText: 'Offline' })]; // by the service worker
  await loadEarthquakes();
  expect(messages()).toBe('Could not load earthquakes (offline?)');
});

test('a load that ends after the overlay was switched off changes nothing, nor does one that was overtaken', async () => {
  switchOverlay('avalanche', true);
  const release: ((response: Response) => void)[] = [];
  vi.mocked(fetch).mockImplementation(() => new Promise((resolve) => release.push(resolve)));
  const first = loadAvalancheForecast();
  switchOverlay('avalanche', false);
  release[0](answer({ id: 1 }));
  await first;
  expect(shown('avalanche')).toEqual([]);

  switchOverlay('avalanche', true);
  const loads = [loadAvalancheForecast(), loadAvalancheForecast()];
  release[2](answer({ id: 3 }));
  release[1](answer({ id: 2 }));
  await Promise.all(loads);
  expect(shown('avalanche')).toEqual([3]);
});

test('an overlay that is on gets its features once the service is back, without the damaged ones, and later new ones', async () => {
  const point = (id: number, coordinates?: number[]) => ({
    properties: { id },
    geometry: { type: 'Point', coordinates },
  });
  const features = [null, point(1), point(2, [10, 40]), point(3, [10])];
  answers = [new Response('<html>'), new Response('', { status: 503 }), Response.json({ features }), answer({ id: 4 })];
  vi.spyOn(console, 'warn').mockReturnValue();
  switchOverlay('wildfire', true);
  await loadWildfirePerimeters();
  expect(messages()).toBe('Could not load wildfire perimeters (offline?)');
  await pass(60 * second);
  expect([requests.length, messages()]).toEqual([2, undefined]); // told once
  await pass(120 * second);
  await eventually(() => expect(shown('wildfire')).toEqual([2]));
  await pass(30 * 60 * second);
  await eventually(() => expect(shown('wildfire')).toEqual([4]));
  switchOverlay('wildfire', false);
  await pass(60 * 60 * second);
  expect(requests).toHaveLength(4);
});

test.each([
  ['avalanche', loadAvalancheForecast, 'Could not load avalanche forecast (offline?)'],
  ['fireHotspots', () => loadFireHotspots(true), 'Could not load satellite fire detections (offline?)'],
])(
  'after a night, %s is renewed as soon as the page is seen; what is hours old goes while the service fails',
  async (key, load, complaint) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    /** Timers stand still. */
    const sleep = async (hours: number) => {
      vi.setSystemTime(Date.now() + hours * 3600 * second);
      document.dispatchEvent(new Event('visibilitychange'));
      await pass(0);
    };
    const count = () => featuresOf(key).length;
    switchOverlay(key, true);
    answers = [answer({}), answer({}, {})];
    await load();
    await sleep(0.4);
    expect([requests.length, count()]).toEqual([1, 1]);
    await sleep(10);
    await eventually(() => expect(count()).toBe(2));
    await sleep(2);
    await eventually(() => expect(messages()).toBe(complaint));
    expect(count()).toBe(2);
    document.getElementById('qStatusBanner')?.remove();
    await sleep(2);
    await eventually(() => expect([count(), messages()]).toEqual([0, complaint]));
    answers = [answer({}, {}, {})];
    await pass(600 * second);
    await eventually(() => expect(count()).toBe(3));
  },
);

test('after a night without any service, all warnings can be read, and the next night they come again', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const loads = {
    wildfire: loadWildfirePerimeters,
    avalanche: loadAvalancheForecast,
    fireHotspots: () => loadFireHotspots(true),
  };
  for (const [key, load] of Object.entries(loads)) {
    answers = [answer({})];
    switchOverlay(key, true);
    await load();
  }
  const hidden = vi.spyOn(document, 'hidden', 'get');
  const see = (isSeen: boolean) => {
    hidden.mockReturnValue(!isSeen);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  for (const _ of ['first night', 'second night']) {
    see(false);
    await pass(8 * 3600 * second);
    expect(requests).toHaveLength(3); // nobody would see the answers
    see(true);
    await eventually(() => expect(messages()?.split('\n')).toHaveLength(3));
    expect(messages()).toContain('Could not load avalanche forecast (offline?)\n');
    expect(Object.keys(loads).flatMap(shown)).toEqual([]);
    requests = requests.slice(0, 3);
  }
});

test('a service that has more than it sends at once says so', async () => {
  switchOverlay('fireHotspots', true);
  answers = [Response.json({ features: [{ properties: {} }], properties: { exceededTransferLimit: true } })];
  await loadFireHotspots(true);
  expect(messages()).toBe('Satellite fire detections, 48h (VIIRS): the map shows only the first 1, others are missing');
});

test('features that take long to come are announced until they are there', async () => {
  const announced = () => document.querySelector('.q-working')?.textContent;
  let arrive = (_: Response) => {};
  vi.mocked(fetch).mockReturnValue(new Promise((resolve) => (arrive = resolve)));
  switchOverlay('wildfire', true);
  const load = loadWildfirePerimeters();
  await pass(3 * second);
  expect(announced()).toBe('Loading Active wildfires (NIFC)…');
  arrive(answer());
  await load;
  await eventually(() => expect(announced()).toBeUndefined());
});

test('a deployment without a file of boundaries asks for none', async () => {
  switchOverlay('reservations', true);
  await loadReservations();
  expect(requests).toEqual([]);
});

test('fire detections follow the view, with a pause of 30 s', async () => {
  switchOverlay('fireHotspots', true);
  answers = [answer({ hours_old: 6.4, frp: 2 }), answer({}), answer({})];
  await loadFireHotspots(true);
  expect(requests[0]).toContain('hours_old%20%3C%3D%2048&geometry=9.500,39.500,11.500,41.500&geometryType=');
  expect(featuresOf('fireHotspots')[0].properties).toEqual({
    fillColor: '#f97316',
    stroke: '#450a0a',
    radius: 4,
    _popup: { Detected: '', 'Hours ago': 6, 'Fire power (MW)': 2, Confidence: '' },
  });
  moveMap(10.5, 40.5);
  await pass(10 * second);
  moveMap(20, 40);
  expect(requests).toHaveLength(1);
  await pass(20 * second);
  expect(requests).toHaveLength(2); // the view that came during the pause doesn't stay empty
  await pass(30 * second);
  moveMap(30, 40);
  expect(requests).toHaveLength(3);
  switchOverlay('fireHotspots', false);
  await pass(30 * second);
  moveMap(40, 40);
  expect(requests).toHaveLength(3);
});

test.each([
  ['close to a fire', 10.0012, 40.0012, 0.002, ['9.995,39.995,10.015,40.015']],
  ['at the date line', 179.5, 40, 1, ['179.000,39.500,180.000,41.500', '-180.000,39.500,-179.000,41.500']],
  ['of the whole world', -200, -80, 400, ['-180.000,-90.000,180.000,90.000']],
])('the box of a view %s is one that the service can answer for', async (_, west, south, size, boxes) => {
  switchOverlay('fireHotspots', true);
  moveMap(west, south, size);
  answers = boxes.map(() => answer({}));
  requests = [];
  await loadFireHotspots(true);
  expect(requests.map((url) => url.match(/&geometry=([^&]*)/)?.[1])).toEqual(boxes);
  expect(featuresOf('fireHotspots')).toHaveLength(boxes.length);
});

test('fire detections are loaded also for a view that came during a load, and where that failed', async () => {
  switchOverlay('fireHotspots', true);
  answers = [answer({}), new Response('<html>'), answer({ hours_old: 1 }, {})];
  const load = loadFireHotspots(true);
  moveMap(20, 40);
  await load;
  await pass(30 * second);
  expect(requests[1]).toContain('geometry=19.500,39.500');
  await eventually(() => expect(messages()).toBe('Could not load satellite fire detections (offline?)'));
  await pass(30 * second);
  await eventually(() => expect(featuresOf('fireHotspots')).toHaveLength(2));
  expect(requests).toHaveLength(3);
});

test('a busy service of fire detections is asked once more, unless the overlay was switched off', async () => {
  const busy = () => new Response('', { status: 503 });
  switchOverlay('fireHotspots', true);
  answers = [busy(), answer({ hours_old: 1 }), busy(), answer({}, {})];
  const load = loadFireHotspots(true);
  await pass(3 * second);
  await load;
  expect(featuresOf('fireHotspots')).toHaveLength(1);
  const next = loadFireHotspots(true);
  await pass(second);
  switchOverlay('fireHotspots', false);
  await pass(2 * second);
  await next;
  expect(requests).toHaveLength(3);
  expect(featuresOf('fireHotspots')).toHaveLength(1);
});
