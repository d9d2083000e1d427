/*
 * Runs the wind overlay on a small real map, with the answers of the service replaced by the test.
 * Switching the overlay on sends a request, and the tests then read the layers and the source of
 * the map to see what has arrived there. Answers held back by hand bring about the awkward orders
 * of events, such as a move or a switch during a request. Where pauses matter, a fake clock stands
 * in for minutes of waiting.
 */
import type { GeoJSONSource } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { settings } from '../../core/settings/settings';
import { transientLayers } from '../../map/map-hooks';
import type { MapView } from '../../map/map-view';
import { answerRequests } from '../../testing/elevation';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { refreshWindPlot, setWindOpacity, toggleWindPlot } from './wind-plot';

let map: MapView;
beforeEach(async () => {
  map = await showSmallMap();
});
// The overlay goes off while its map still exists. The real clock is restored here so that a test
// which fails midway does not leave a fake one to the next.
afterEach(() => {
  toggleWindPlot(false);
  vi.useRealTimers();
  removeSmallMap();
});

/**
 * A list with one place, in the form of the service's answer. The wind comes from the east.
 */
const wind = (speed: number) => [
  { latitude: 46.5, longitude: 8, current: { wind_speed_10m: speed, wind_direction_10m: 90 } },
];
const layers = ['quarl-wind-barbs', 'quarl-wind-labels'];
const drawn = () => layers.filter((id) => map.getLayer(id));
/**
 * Reads what the map holds, not the state of the module. The result is undefined while there is no
 * source, and an empty list once the source is cleared.
 */
const speeds = async () => {
  const data = await map.getSource<GeoJSONSource>('quarl-wind-plot')?.getData();
  return (data as GeoJSON.FeatureCollection | undefined)?.features.map(({ properties }) => properties?.knots);
};

test('the wind is drawn, survives a new style with its barbs, and goes with its switch', async () => {
  answerRequests(() => wind(20));
  toggleWindPlot();
  await expect.poll(drawn).toEqual(layers);
  setWindOpacity(40);
  expect(map.getPaintProperty('quarl-wind-barbs', 'icon-opacity')).toBe(0.4);
  expect([settings.windPlot, settings.overlayState.windPlot]).toEqual([true, { on: true, opacity: 0.4 }]);

  // Without `diff: false` the map might just adapt the old style. A full replacement drops the
  // layers and the images, which is the case to be tested.
  map.setStyle({ version: 8, sources: {}, layers: [] }, { diff: false });
  await map.once('style.load');
  // Calls the hooks that draw again after a new style, `drawWindPlot` among them.
  transientLayers.tell();
  expect([drawn(), map.hasImage('wind-20')]).toEqual([layers, true]);

  toggleWindPlot();
  expect([drawn(), settings.windPlot]).toEqual([[], false]);
});

test('an answer that comes after the switch went off is not drawn, and the last reading is back at once', async () => {
  const answers: ((value: unknown) => void)[] = [];
  // Each request stays open until the test calls its entry in `answers`, in the order of asking.
  answerRequests(() => new Promise((resolve) => answers.push(resolve)));
  toggleWindPlot(true);
  answers[0](wind(10));
  await expect.poll(speeds).toEqual([10]);
  // This second request is still open when the switch goes off, so its 30 knots must neither be
  // drawn nor replace the stored 10.
  void refreshWindPlot();
  toggleWindPlot(false);
  answers[1](wind(30));
  // There is no event to poll for when nothing should happen, so the late answer gets a fixed time
  // to do harm.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(drawn()).toEqual([]);
  toggleWindPlot(true);
  // Read without polling: switching on draws the stored reading before the new request, which here
  // is never answered.
  expect(await speeds()).toEqual([10]);
});

test('close up, where all readings are out of view, the nearest is shown near the middle', async () => {
  map.jumpTo({ zoom: 14 });
  // Seen from 46.5, 8 the three places are about 11, 4 and 15 km away, so the second, with 10
  // knots, is the nearest.
  const place = (latitude: number, longitude: number, speed: number) => ({ ...wind(speed)[0], latitude, longitude });
  answerRequests(() => [place(46.4, 8, 20), place(46.53, 8.02, 10), place(46.5, 8.2, 30)]);
  toggleWindPlot(true);
  await expect.poll(speeds).toEqual([10]);
  // The source would hold the point even if it lay out of view. This asks whether its barb is
  // really on the screen.
  await expect.poll(() => map.queryRenderedFeatures({ layers: ['quarl-wind-barbs'] }).length).toBe(1);
});

test('a move during a request is followed by another request', async () => {
  const answers: ((value: unknown) => void)[] = [];
  const asked = answerRequests(() => new Promise((resolve) => answers.push(resolve)));
  toggleWindPlot(true);
  map.jumpTo({ center: [20, 50] });
  // With a request still open, this call just notes that another is needed, so the count stays at
  // one until the answer is in.
  await refreshWindPlot();
  expect(asked).toHaveLength(1);
  answers[0](wind(10));
  await expect.poll(() => asked.length).toBe(2);
  // The list begins with the southernmost row, hence a first latitude at or a little below the new
  // centre of 50.
  expect(asked[1].searchParams.get('latitude')).toMatch(/^4?9|^50/);
});

test('a busy service is left alone as long as it asks, else longer each time', async () => {
  // Timers stay real: the short waits below work, and the retries planned for a minute or more
  // ahead do not fire in between.
  vi.useFakeTimers({ toFake: ['Date'] });
  const waits = [undefined, undefined, '30', 'Fri, 01 Jan 2027 00:00:00 GMT'];
  const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => {
    const wait = waits[fetched.mock.calls.length - 1];
    return new Response('', { status: 429, headers: wait ? { 'Retry-After': wait } : {} });
  });
  toggleWindPlot(true);
  // Two answers without a header give 60 and then 120 seconds, the third asks for 30. One
  // millisecond before the end nothing may be sent, at the end one request must go out.
  for (const [index, seconds] of [60, 120, 30].entries()) {
    await new Promise((resolve) => setTimeout(resolve, 20));
    vi.setSystemTime(Date.now() + seconds * 1000 - 1);
    await refreshWindPlot();
    expect(fetched).toHaveBeenCalledTimes(index + 1);
    vi.setSystemTime(Date.now() + 1);
    await refreshWindPlot();
    expect(fetched).toHaveBeenCalledTimes(index + 2);
  }
});

test('a map that shows no wind for want of a service says so, and gets it by itself', async () => {
  // Timers are faked as well, since the retry has to come from the module's own timer and not from
  // a call by the test.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  const message = () => document.getElementById('qStatusBanner')?.textContent;
  const fetched = vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(new Response('', { status: 429 }));
  toggleWindPlot(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(message()).toBe('Could not load wind data');
  fetched.mockImplementation(async () => Response.json(wind(10)));
  // The first pause after a refusal without a header is 60 seconds.
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  await expect.poll(speeds).toEqual([10]);
});

test('a reading of the last hour stays while the service fails; an older one goes, and the user is told', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  const message = () => document.getElementById('qStatusBanner')?.textContent;
  const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json(wind(10)));
  toggleWindPlot(true);
  await vi.advanceTimersByTimeAsync(0);
  fetched.mockImplementation(async () => new Response('', { status: 429 }));
  // That is 50 minutes: renewals have failed by then, but the reading is still under an hour old.
  await vi.advanceTimersByTimeAsync(3_000_000);
  expect([await speeds(), message()]).toEqual([[10], undefined]);
  // Small steps, because the warning is given just 4 seconds and a longer step could miss it. The
  // 500 steps add up to 25 minutes, enough to pass the hour.
  for (let step = 0; step < 500 && !message(); step++) await vi.advanceTimersByTimeAsync(3000);
  expect([await speeds(), message()]).toEqual([[], 'Could not load wind data']);
});
