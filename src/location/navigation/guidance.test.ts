import { expect, test } from 'vitest';
import { destinationPoint, haversineDistance } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { guideAlongLine, measureLine, type Progress } from './guidance';

const start = { lat: 47, lng: 8 };

/** A point that many metres north and east of the start. */
const at = (north: number, east: number): LatLng => destinationPoint(destinationPoint(start, 0, north), 90, east);

/** Walks through the points, a fix every `step` metres, each `off` metres to the side, and returns what was left. */
function walk(line: LatLng[], way: LatLng[], step = 10, off = 0): number[] {
  const measured = measureLine(line);
  let progress: Progress | null = null;
  return way.slice(1).flatMap((to, leg) => {
    const from = way[leg];
    const count = Math.round(haversineDistance(from, to) / step);
    return Array.from({ length: count + 1 }, (_, index) => {
      const share = index / count;
      const place = { lat: from.lat + (to.lat - from.lat) * share, lng: from.lng + (to.lng - from.lng) * share };
      const guidance = guideAlongLine(destinationPoint(place, index % 2 ? 45 : 225, off), measured, progress);
      progress = guidance.progress;
      return guidance.distance;
    });
  });
}

const loop = [at(0, 0), at(1000, 0), at(1000, 1000), at(0, 1000), at(0, 0)];
const outAndBack = [at(0, 0), at(500, 0), at(1000, 0), at(500, 3), at(0, 3)];

test.each([
  ['a loop', loop, 4000],
  ['a way out and back', outAndBack, 2000],
])('on %s the distance shrinks steadily from the whole length to nothing', (_name, line, length) => {
  for (const off of [0, 4]) {
    const left = walk(line, line, 10, off);
    expect(Math.abs(left[0] - length)).toBeLessThan(15);
    expect(left.at(-1)).toBeLessThan(10);
    // Past the turn of a way out and back, it takes some metres to see that the user has turned.
    const jumps = left.slice(1).map((distance, index) => Math.abs(distance - left[index]));
    expect(Math.max(...jumps)).toBeLessThan(80);
  }
});

test('some steps the wrong way at the start of a loop don’t end it', () => {
  const left = walk(loop, [at(0, 0), at(0, 100), at(0, 0), at(300, 0)]);
  expect(left.at(-1)).toBeCloseTo(3700, -2);
});

test('between two far points the next one is the aim, and what is left is the way there and on', () => {
  const line = measureLine([at(0, 0), at(1000, 0), at(1000, 500)]);
  const { bearing, distance, path } = guideAlongLine(at(600, 0), line, null);
  expect([Math.round(bearing), Math.round(distance), path.length]).toEqual([0, 900, 3]);
  // Beyond the end, the end isn't reached.
  expect(guideAlongLine(at(1000, 3500), line, null).distance).toBeCloseTo(3000, -1);
});

test('a line over the date line is followed', () => {
  const line = measureLine([
    { lat: 0, lng: 179.99 },
    { lat: 0, lng: -179.99 },
    { lat: 0.01, lng: -179.99 },
  ]);
  const { bearing, distance } = guideAlongLine({ lat: 0, lng: 179.999 }, line, null);
  expect([Math.round(bearing), Math.round(distance / 100)]).toEqual([90, 23]);
});
