import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { currentMap } from '../../map/map-view';
import { answerRequests } from '../../testing/elevation';
import { showPageFrame } from '../../testing/page-frame';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { refreshWeather, refreshWeatherBox } from './weather-box';

const text = (id: string) => document.getElementById(id)?.textContent?.trim();
const weather = (temperature: number) => ({
  current: { temperature_2m: temperature, wind_speed_10m: 5, weather_code: 0 },
});

beforeEach(async () => {
  showPageFrame();
  document.getElementById('map3d')?.remove();
  await showSmallMap();
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  removeSmallMap();
});

test('the box asks again where the weather may be another, and a tap always asks', async () => {
  const asked = answerRequests(() => weather(50));
  await refreshWeatherBox(false);
  expect([text('wxTemperature'), text('wxSub')]).toEqual(['50°F', 'Clear sky · 5 mph']);
  currentMap()?.jumpTo({ center: [8.001, 46.501] });
  await refreshWeatherBox(false);
  expect(asked).toHaveLength(1);
  await refreshWeather();
  expect(asked).toHaveLength(2);
  currentMap()?.jumpTo({ center: [9, 47] });
  await refreshWeatherBox(false);
  expect(asked).toHaveLength(3);
});

test('a busy service is left alone for longer and longer, and an old reading says from when it is', async () => {
  let isBusy = true;
  const asked = answerRequests(() => (isBusy ? undefined : weather(50)));
  const isQuietFor = async (seconds: number) => {
    const before = asked.length;
    vi.setSystemTime(Date.now() + (seconds - 1) * 1000);
    await refreshWeatherBox(false);
    expect(asked.length).toBe(before);
    vi.setSystemTime(Date.now() + 1000);
    await refreshWeatherBox(false);
    expect(asked.length).toBeGreaterThan(before);
  };
  await refreshWeatherBox(true);
  expect(text('wxSub')).toBe('Weather unavailable');
  for (const seconds of [60, 120, 240, 480, 600, 600]) await isQuietFor(seconds);

  isBusy = false;
  await refreshWeatherBox(true);
  isBusy = true;
  await refreshWeatherBox(true);
  expect(text('wxTemperature')).toBe('50°F');
  expect(text('wxSub')).toMatch(/^\d\d:\d\d.* · Clear sky/);
});

test('a reading from far away is no weather for this place', async () => {
  let isBusy = false;
  answerRequests(() => (isBusy ? undefined : weather(50)));
  await refreshWeatherBox(true);
  isBusy = true;
  currentMap()?.jumpTo({ center: [8.5, 46.5] }); // 38 km
  await refreshWeatherBox(false);
  expect(text('wxTemperature')).toBe('50°F');
  currentMap()?.jumpTo({ center: [9, 46.5] });
  await refreshWeatherBox(false); // while the service is left alone
  expect([text('wxTemperature'), text('wxSub')]).toEqual(['—', 'Weather unavailable']);
});

test('the answer for a place that the map has left is not shown', async () => {
  const answers: ((value: unknown) => void)[] = [];
  answerRequests(() => new Promise((resolve) => answers.push(resolve)));
  const first = refreshWeatherBox(true);
  const second = refreshWeatherBox(true);
  answers[1](weather(70));
  await second;
  answers[0](weather(10));
  await first;
  expect(text('wxTemperature')).toBe('70°F');
});

test('a tap while the service was to be left alone counts, wherever the map moves meanwhile', async () => {
  answerRequests(() => undefined);
  await refreshWeatherBox(true);
  const answers: ((value: unknown) => void)[] = [];
  const asked = answerRequests(() => new Promise((resolve) => answers.push(resolve)));
  const tap = refreshWeather();
  currentMap()?.jumpTo({ center: [20, 50] });
  await refreshWeatherBox(false);
  answers[0](weather(10));
  await tap;
  expect(text('wxTemperature')).toBe('10°F');
  expect(asked[1].searchParams.get('latitude')).toBe('50.000');
  answers[1](weather(70));
  await expect.poll(() => text('wxTemperature')).toBe('70°F');
});
