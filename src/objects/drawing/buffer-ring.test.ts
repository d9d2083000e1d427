/*
 * Checks buffer outlines and the convex hull by their extent and number of corners. Distances from
 * a centre to the ring are rounded to whole metres, so the tests need no exact coordinates of the
 * circles.
 */
import { expect, test } from 'vitest';
import { haversineDistance } from '../../core/geo/great-circle';
import { computeBufferRing, convexHull, coverWithBuffer } from './buffer-ring';

const camp = { lat: 46, lng: 8 };
const farCamp = { lat: 46, lng: 8.013 }; // 1 km east
const distancesTo = (centre: typeof camp, ring: (typeof camp)[]) =>
  ring.map((point) => Math.round(haversineDistance(centre, point)));

test('the ring around one point is an open circle', () => {
  const ring = computeBufferRing([camp], 100);
  expect(ring).toHaveLength(32);
  expect(ring[0]).not.toEqual(ring[31]);
  expect(new Set(distancesTo(camp, ring))).toEqual(new Set([100]));
});

test('circles that touch are one shape; of others the ring follows one, and the buffer tool covers all', () => {
  // The circles overlap, so the far edge lies about 1000 + 600 = 1600 m from camp, and no outline
  // point falls inside camp's own circle.
  const joined = computeBufferRing([camp, farCamp], 600);
  expect(Math.max(...distancesTo(camp, joined))).toBeGreaterThan(1500);
  expect(Math.min(...distancesTo(camp, joined))).toBeGreaterThan(590);

  const apart = computeBufferRing([camp, farCamp], 100);
  // Opposite points of a single circle are a diameter apart, 2 × 100 m.
  expect(Math.max(...distancesTo(apart[0], apart))).toBe(200);
  const cover = coverWithBuffer([camp, farCamp], 100);
  expect(Math.max(...distancesTo(camp, cover))).toBeGreaterThan(1090);
  expect(Math.min(...cover.map(({ lng }) => lng))).toBeLessThan(8);
});

test('unusable points are left out', () => {
  expect(computeBufferRing([camp, { lat: Number.NaN, lng: 8 }], 100)).toHaveLength(32);
  expect(computeBufferRing([camp], 0)).toEqual([]);
});

test('the hull leaves out inner points and points between two corners', () => {
  const at = (lat: number, lng: number) => ({ lat, lng });
  const corners = [at(0, 0), at(0, 2), at(2, 2), at(2, 0)];
  // The hull starts at the westernmost, then southernmost corner, whatever the input order.
  expect(convexHull([at(1, 1), at(2, 2), at(0, 1), at(2, 0), at(0, 0), at(0, 2)])).toEqual(corners);
  // Points on one line shrink to their two ends.
  expect(convexHull([at(1, 1), at(0, 0), at(2, 2)])).toEqual([at(0, 0), at(2, 2)]);
});
