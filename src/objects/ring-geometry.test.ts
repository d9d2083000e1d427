import { expect, test } from 'vitest';
import { buildSectorRing, makeCircleRing } from './ring-geometry';

const centre = { lat: 60, lng: 10 };
const metres = { lat: 111_320, lng: 55_660 };

test('a sector runs clockwise between its bearings, and ends at its centre or its inner arc', () => {
  const wedge = buildSectorRing(centre, 0, 90, 1000, 0);
  expect(wedge).toHaveLength(34);
  expect((wedge[0].lat - 60) * metres.lat).toBeCloseTo(1000);
  expect((wedge[32].lng - 10) * metres.lng).toBeCloseTo(1000);
  expect(wedge[33]).toEqual(centre);
  const piece = buildSectorRing(centre, 0, 90, 1000, 400);
  expect(piece).toHaveLength(66);
  expect((piece[33].lng - 10) * metres.lng).toBeCloseTo(400);
  expect((piece[65].lat - 60) * metres.lat).toBeCloseTo(400);
});

test('a circle is closed and as wide as it is high on the ground', () => {
  const ring = makeCircleRing(60, 10, 1000);
  expect(ring).toHaveLength(65);
  expect(ring[64]).toEqual(ring[0]);
  expect((ring[16][0] - 10) / (ring[0][1] - 60)).toBeCloseTo(2);
});
