/*
 * Runs the point panel in a page with a small map and answers its requests by hand, by path. The
 * tests follow a point from the tap to the text in the panel: weather and elevation that arrive
 * late, a second point that overtakes the first, time that passes while the panel is open, and a
 * missing network. Rows fill in asynchronously, so most checks poll the text.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { latLngKey } from '../../core/geo/geo-helpers';
import { kvStore } from '../../core/storage/key-value-store';
import { handleToolMapClick } from '../../objects/drawing/tool-control';
import { activeTool } from '../../objects/drawing/tool-state';
import { persistElevation } from '../../terrain/elevation/elevation-cache';
import { answerRequests } from '../../testing/elevation';
import { eventually } from '../../testing/eventually';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { isPanelOpen } from '../../ui/sheets';
import { activatePointInfo, closePointInfo, showPointInfo } from './point-info';

/**
 * Runs of white space become one space, so the checks don't depend on the markup's line breaks. A
 * missing panel gives an empty text.
 */
const content = () => document.getElementById('pointInfoContent')?.textContent?.replace(/\s+/g, ' ') ?? '';
const setOnline = (online: boolean) => vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(online);

beforeEach(async () => {
  // Stored elevations would otherwise reach later tests; the last test stores one itself.
  await kvStore.clear();
  showPageFrame();
  document.getElementById('map3d')?.remove();
  await showSmallMap();
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(removeSmallMap);

test('a tap with the tool tells what is at the point, and the tool has done its work', async () => {
  answerRequests(({ pathname }) => {
    if (pathname === '/v1/elevation') return { elevation: [1234.4] };
    if (pathname === '/v1/forecast') return { current: { temperature_2m: 41, wind_speed_10m: 5, weather_code: 3 } };
  });
  await activatePointInfo();
  handleToolMapClick({ latlng: { lat: 46.2, lng: 7.2 } });
  expect([activeTool(), isPanelOpen('pointInfoPanel')]).toEqual([null, true]);
  await expect.poll(content).toContain('Overcast · 5 mph');
  // Feet come from the unrounded value: 1234.4 m is 4,049.9 ft, shown as 4,050. From 1,234 m it
  // would be 4,049.
  await expect.poll(content).toContain('4,050 ft / 1,234 m');
  // 32T is the UTM zone and band: (7.2 + 180) / 6 is 31.2, so zone 32, and 46.2° north lies in
  // band T.
  for (const row of ['46.20000°, 7.20000°', '32T', 'Declination', 'Daylight left', 'Moonrise / set']) {
    expect(content()).toContain(row);
  }
  expect(content()).not.toContain('Tide');
  closePointInfo();
  expect([isPanelOpen('pointInfoPanel'), document.querySelector('.pi-mark')]).toEqual([false, null]);
});

test('a second point never shows the weather of the first', async () => {
  const answers: ((value: unknown) => void)[] = [];
  answerRequests(({ pathname }) =>
    pathname === '/v1/forecast' ? new Promise((resolve) => answers.push(resolve)) : undefined,
  );
  for (const lat of [46, 47]) showPointInfo({ lat, lng: 7 });
  await expect.poll(() => answers.length).toBe(2);
  // The first answer arrives when the second point is already shown, and has to be dropped.
  answers[0]({ current: { temperature_2m: 10, wind_speed_10m: 5, weather_code: 0 } });
  // Lets the pending promise callbacks run first; without this wait the check could pass before
  // the old answer was handled.
  await new Promise((resolve) => setTimeout(resolve));
  expect(content()).toContain('Loading weather…');
  answers[1]({ current: { temperature_2m: 70, wind_speed_10m: 5, weather_code: 0 } });
  await expect.poll(content).toContain('70°F');
});

test('while the panel is open, the daylight left goes down, and what the weather was says from when it is', async () => {
  let temperature = 41;
  answerRequests(({ pathname }) =>
    pathname === '/v1/forecast' && temperature > 0
      ? { current: { temperature_2m: temperature, wind_speed_10m: 5, weather_code: 3 } }
      : undefined,
  );
  // Months count from 0, so this is noon on June 24, local time.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: new Date(2026, 5, 24, 12) });
  // The sun moves 1° in 4 minutes, so this longitude fits the time zone of the machine: at UTC+2
  // the offset is -120 and the longitude 30. Noon on the clock is then near solar noon wherever
  // the test runs.
  const place = { lat: 46, lng: -new Date().getTimezoneOffset() / 4 };
  const daylight = () =>
    content()
      .match(/Daylight left(\d+)h (\d+)m/)
      ?.slice(1)
      .map(Number) ?? [];
  showPointInfo(place);
  await eventually(() => expect(content()).toContain('41°F'));
  const [hours, minutes] = daylight();
  temperature = 50;
  // Moves the clock by an hour without running timers, so the update has to come from the
  // visibilitychange event.
  vi.setSystemTime(Date.now() + 3_600_000); // asleep: timers stand still
  document.dispatchEvent(new Event('visibilitychange'));
  expect(daylight()).toEqual([hours - 1, minutes]);
  await eventually(() => expect(content()).toContain('50°F'));
  expect(content()).not.toContain('Weather ·');
  // From here the forecast gets no answer. The panel keeps the 50°F and adds the time it is from,
  // 1:00 PM: noon plus the hour asleep.
  temperature = 0;
  vi.advanceTimersByTime(17 * 60_000);
  await eventually(() => expect(content()).toMatch(/Weather · 0?1:00 PM.*50°F/));
  vi.setSystemTime(new Date(2026, 5, 24, 23));
  document.dispatchEvent(new Event('visibilitychange'));
  expect(content()).toContain('After sunset');
  vi.useRealTimers();
});

test('without a network each row says so, and a known elevation is there', async () => {
  answerRequests(() => undefined);
  setOnline(false);
  showPointInfo({ lat: 10, lng: 10 });
  await expect.poll(content).toContain('Offline — no cached data');
  expect(content()).toContain('Weather needs a connection');
  // Stored under the key of the point that is shown next, so its height needs no request. 500 m is
  // 1,640.4 ft.
  await persistElevation(latLngKey(46, 7), 500);
  showPointInfo({ lat: 46, lng: 7 });
  await expect.poll(content).toContain('1,640 ft / 500 m');
});
