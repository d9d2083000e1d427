import { expect, test } from 'vitest';
import { latLngKey, splitPointRuns, toLatLng } from './geo-helpers';

test('a point is read from every shape the app meets', () => {
  expect(toLatLng(3, 4)).toEqual({ lat: 3, lng: 4 });
  expect(toLatLng([1, 2])).toEqual({ lat: 1, lng: 2 });
  expect(toLatLng({ lat: '45.5', lon: '-122' })).toEqual({ lat: 45.5, lng: -122 });
  expect(toLatLng({ latitude: null })).toEqual({ lat: 0, lng: 0 });
  expect(toLatLng(undefined)).toEqual({ lat: 0, lng: 0 });
});

test('points on both sides of zero share one elevation key', () => {
  expect(latLngKey(45.123456, -0.00001)).toBe('45.1235,0');
});

test('a line is cut where points are missing, and single points are dropped', () => {
  const at = (lat: number) => ({ lat, lon: 10 });
  expect(splitPointRuns([at(1), at(2), null, at(3), {}, at(4), at(5)])).toEqual([
    [
      [10, 1],
      [10, 2],
    ],
    [
      [10, 4],
      [10, 5],
    ],
  ]);
});
