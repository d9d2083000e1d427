import { expect, test } from 'vitest';
import { sunPosition, sunTimes } from './sun';

// The expected positions are those of an astronomical almanac, without refraction.
test.each([
  ['at noon in London', '2025-06-21T12:02Z', 51.5, 0, 61.9, 180],
  ['in the morning of Denver’s equinox', '2025-03-20T14:07Z', 39.74, -104.99, 10.5, 98],
  ['at noon in Sydney, in the north', '2025-12-21T01:53Z', -33.87, 151.21, 79.5, 0],
  ['at midnight in the far north', '2025-06-21T22:58Z', 78, 15.6, 11.4, 0],
])('the sun %s', (_place, time, lat, lng, altitude, azimuth) => {
  const { altitudeDeg, azimuthDeg } = sunPosition(Date.parse(time), lat, lng);
  expect(Math.abs(altitudeDeg - altitude)).toBeLessThan(1);
  expect(Math.abs(((azimuthDeg - azimuth + 540) % 360) - 180)).toBeLessThan(3);
});

const hoursFrom = (date: Date | null, iso: string): number =>
  ((date?.getTime() ?? Number.NaN) - Date.parse(iso)) / 3_600_000;

test.each([
  ['Greenwich at the equinox', 51.48, 0, '2026-03-20T12:00Z', '2026-03-20T06:03Z', '2026-03-20T18:14Z'],
  ['Auckland, a day ahead of Greenwich', -36.85, 174.76, '2026-12-25T00:00Z', '2026-12-24T17:00Z', '2026-12-25T07:40Z'],
])('sunrise and sunset in %s', (_, lat, lng, date, sunrise, sunset) => {
  const times = sunTimes(lat, lng, new Date(date));
  expect(hoursFrom(times.sunrise, sunrise)).toBeCloseTo(0, 1);
  expect(hoursFrom(times.sunset, sunset)).toBeCloseTo(0, 1);
  expect(hoursFrom(times.dawn, sunrise)).toBeLessThan(-0.4);
  expect(hoursFrom(times.dusk, sunset)).toBeGreaterThan(0.4);
});

test('in polar day and night the sun neither rises nor sets', () => {
  for (const date of ['2026-06-24', '2026-12-24']) {
    expect(sunTimes(80, 20, new Date(date))).toMatchObject({
      sunrise: null,
      sunset: null,
      solarNoon: expect.any(Date),
    });
  }
});
