import { describe, expect, test } from 'vitest';
import { formatCoordinateAs } from './coordinate-format';
import { parseCoordinateText } from './coordinate-parse';
import { coordFormats } from './units';

describe('typed coordinates', () => {
  test.each<[string, string, number, number]>([
    ['45.5, -122.5', 'coordinate', 45.5, -122.5],
    ['−45.5 +10', 'coordinate', -45.5, 10],
    ['122.5W 45.5N', 'coordinate', 45.5, -122.5],
    ['N 45.5 W 122.5', 'coordinate', 45.5, -122.5],
    ['(45.5; -122.5)', 'coordinate', 45.5, -122.5],
    ['lat: 45.5 lng: -122.5', 'coordinate', 45.5, -122.5],
    ['lon: 12.5, lat: 48.1', 'coordinate', 48.1, 12.5],
    ['Longitude 12.5°E Latitude 48.1°N', 'coordinate', 48.1, 12.5],
    ['45.5 N 122.5 W', 'DMS', 45.5, -122.5],
    ['45°30′N 122°30′W', 'DMS', 45.5, -122.5],
    ['45 30 N, 122 15 W', 'DMS', 45.5, -122.25],
    ['45:30:00 N 122:15:00 W', 'DMS', 45.5, -122.25],
    ['45:30 -122:15', 'DMS', 45.5, -122.25],
    ["122°30'W, 45°30'N", 'DMS', 45.5, -122.5],
    ["N 45° 30.0', W 122° 15.0'", 'DMS', 45.5, -122.25],
    ["N 45° 30.0' W 122° 15.0'", 'DMS', 45.5, -122.25],
    [`42°30'00''S 71°30'00''W`, 'DMS', -42.5, -71.5],
    [`33°51'54,5"S 151°12'30"E`, 'DMS', -33.86514, 151.20833],
    ["45° 30,5' North, 122° 15,25' West", 'DMS', 45.50833, -122.25417],
    ['45,5° N, 1,25° E', 'coordinate', 45.5, 1.25],
    [`45°30"N 1°0'30"E`, 'DMS', 45.00833, 1.00833],
    ["-0°30', 10°15'", 'DMS', -0.5, 10.25],
    ['10T 545000 5270000', 'UTM', 47.58185, -122.40157],
    ['10 545000m 5270000m', 'UTM', 47.58185, -122.40157],
    ['55S 526000 5252000', 'UTM', -42.88416, 147.31839], // Hobart
    ['19s 500000E 9990000N', 'UTM', -0.09047, -69],
    ['10S 545000 4170000', 'UTM', 37.67609, -122.48969],
    ['4Q FJ 12345 67890', 'MGRS', 21.4098, -157.91608],
    ['10TET', 'MGRS', 46.95353, -123],
  ])('%s', (text, kind, lat, lng) => {
    const parsed = parseCoordinateText(text);
    expect(parsed).toMatchObject({ kind, swapped: false });
    expect(parsed?.lat).toBeCloseTo(lat, 5);
    expect(parsed?.lng).toBeCloseTo(lng, 5);
  });

  test('a first number that can only be a longitude is read as one, and the result says so', () => {
    expect(parseCoordinateText('-122.5, 45.5')).toEqual({ lat: 45.5, lng: -122.5, kind: 'coordinate', swapped: true });
  });

  test.each([
    '',
    '45.5',
    '.5, 10',
    '91, 100',
    '45 N 122 W',
    '10.5 N 50.5',
    "42°30'N 1°30'O", // west in French, east in German
    "45°60'N 1°30'E",
    `45°30'60"N 1°30'E`,
    `45°30'10"20N 1°30'E`,
    '12 Main St, 45 Oak Ave',
    '10T 545000, 5270000',
    '0NAA',
    '61N 500000 4000000',
    '1 '.repeat(100_000),
  ])('%.30s is no coordinate', (text) => {
    expect(parseCoordinateText(text)).toBeNull();
  });
});

test('every format that the app shows is read back to the same place', () => {
  for (const [lat, lng] of [
    [0, 0],
    [0, 180],
    [-0.00002, -179.99999],
    [-33.85, 151.2],
    [60, 5],
    [71.99, -0.5],
    [32, -120],
    [39.9999999, -114.0000001],
    [-42.9, 147.3],
  ]) {
    for (const format of coordFormats) {
      const text = formatCoordinateAs({ lat, lng }, format);
      const parsed = parseCoordinateText(text);
      expect(Math.abs((parsed?.lat ?? 99) - lat), text).toBeLessThan(0.0001);
      expect(Math.abs((parsed?.lng ?? 999) - lng) % 360, text).toSatisfy((gap) => gap < 0.0001 || gap > 359.9999);
    }
  }
});
