import { expect, test } from 'vitest';
import { sunPosition } from './sun';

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
