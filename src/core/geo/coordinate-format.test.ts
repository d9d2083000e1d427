import { expect, test } from 'vitest';
import { settings } from '../settings/settings';
import { formatCoordinate, formatCoordinateAs } from './coordinate-format';
import type { CoordFormat } from './units';
import { latLngToUtm, utmToLatLng } from './utm';

test.each<[string, number, number, CoordFormat, string]>([
  ['decimal degrees', 45.5, -122.5, 'dd', '45.50000°, -122.50000°'],
  ['no minus before zero', -0.000001, 0, 'dd', '0.00000°, 0.00000°'],
  ['degrees, minutes and seconds', -33.85, 151.2, 'dms', `33°51'0.0" S 151°12'0.0" E`],
  ['seconds that round up carry into the degrees', 45.9999999, -0.00001, 'dms', `46°0'0.0" N 0°0'0.0" W`],
  ['decimal minutes', 45.5, -122.5, 'ddm', "45° 30.000' N 122° 30.000' W"],
  ['minutes that round up carry into the degrees', 45.9999999, 0, 'ddm', "46° 0.000' N 0° 0.000' E"],
  ['UTM', 45.5, -122.5, 'utm', '10T 539063E 5038618N'],
  ['UTM in the south', -33.85, 151.2, 'utm', '56H 333472E 6253018N'],
  ["Norway's wide zone", 60, 5, 'utm', '32V 276980E 6658157N'],
  ["Svalbard's wide zone", 78, 15, 'utm', '33X 500000E 8658370N'],
  ['the antimeridian belongs to zone 1', 0, 180, 'utm', '1N 166021E 0N'],
  ['MGRS in an even zone', 45.5, -122.5, 'mgrs', '10TER 39063 38618'],
  ['MGRS pads its digits', 0, 0, 'mgrs', '31NAA 66021 00000'],
  ['no band beyond 84° north', 84, 3, 'utm', '31Z 500000E 9328094N'],
])('%s', (_, lat, lng, format, text) => {
  expect(formatCoordinateAs([lat, lng], format)).toBe(text);
});

test('points are shown in the format of the settings', () => {
  settings.coordFormat = 'mgrs';
  expect(formatCoordinate({ lat: 45.5, lng: -122.5 })).toBe('10TER 39063 38618');
});

test('a UTM position leads back to its point', () => {
  for (const [lat, lng] of [
    [-79.9, -179.9],
    [-0.001, 5.99],
    [63.9, 3.1],
    [83.9, 41.9],
  ]) {
    const { zone, easting, northing } = latLngToUtm(lat, lng);
    const point = utmToLatLng(zone, lat >= 0, easting, northing);
    expect(point.lat).toBeCloseTo(lat, 4);
    expect(point.lng).toBeCloseTo(lng, 4);
  }
});
