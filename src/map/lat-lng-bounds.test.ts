/*
 * Checks the conversion of points to bounds, the operations on bounds and the great-circle
 * distance. The table feeds `toLatLngBounds` with pairs, records, a single point and unusable
 * input, and compares the corners, latitude first.
 */
import { expect, test } from 'vitest';
import { haversineDistance } from '../core/geo/great-circle';
import { boundsToArray, toLatLngBounds } from './lat-lng-bounds';

test.each([
  [
    'two pairs',
    [
      [10, 20],
      [30, 40],
    ],
    [
      [10, 20],
      [30, 40],
    ],
  ],
  [
    'two records in any order',
    [
      { lat: 30, lng: 20 },
      { lat: 10, lng: 40 },
    ],
    [
      [10, 20],
      [30, 40],
    ],
  ],
  [
    'one point',
    { lat: 5, lng: 6 },
    [
      [5, 6],
      [5, 6],
    ],
  ],
  [
    'points of which one is broken',
    [
      [1, 2],
      [Number.NaN, 3],
      [4, 5],
    ],
    [
      [1, 2],
      [4, 5],
    ],
  ],
  [
    'no points',
    [],
    [
      [0, 0],
      [0, 0],
    ],
  ],
  [
    'plain numbers',
    [10, 20],
    [
      [0, 0],
      [0, 0],
    ],
  ],
])('the bounds of %s enclose them', (_, points, corners) => {
  // The cast lets the table hold shapes that the parameter's type refuses, such as plain numbers.
  expect(toLatLngBounds(points as [number, number][]).toArray()).toEqual(corners);
});

test('bounds contain their edges, grow by a part of their span, and survive a second conversion', () => {
  const bounds = toLatLngBounds([
    [10, 20],
    [30, 60],
  ]);
  expect(bounds.contains([10, 60])).toBe(true);
  expect(bounds.contains({ lat: 31, lng: 30 })).toBe(false);
  // The spans are 20 and 40 degrees, so half of them moves the sides by 10 and 20.
  expect(bounds.pad(0.5).toArray()).toEqual([
    [0, 0],
    [40, 80],
  ]);
  expect(toLatLngBounds(bounds.pad(0)).getCenter()).toEqual({ lat: 20, lng: 40 });
  expect(boundsToArray(bounds)).toEqual([
    [20, 10],
    [60, 30],
  ]);
});

test('distances follow the great circle', () => {
  // One degree on a sphere with a radius of 6,371,000 metres: the radius times π / 180.
  expect(haversineDistance([0, 0], [0, 1])).toBeCloseTo(111_194.93, 1);
  expect(haversineDistance({ lat: 0, lng: 0 }, { lat: 0, lng: 180 })).toBeCloseTo(Math.PI * 6_371_000, 3);
});
