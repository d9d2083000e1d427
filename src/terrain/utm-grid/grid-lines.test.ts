import { expect, test } from 'vitest';
import { makeBounds } from '../../map/lat-lng-bounds';
import { buildGridLines, utmGridSpacing } from './grid-lines';

test.each([
  [7.9, undefined],
  [8, 100_000],
  [11, 10_000],
  [13.9, 10_000],
  [14, 1000],
])('at zoom %d the lines are %s m apart', (zoom, spacing) => {
  expect(utmGridSpacing(zoom)).toBe(spacing);
});

const numbersIn = (south: number, west: number, north: number, east: number, spacing: number) => {
  const view = makeBounds(south, west, north, east);
  return buildGridLines(view, view.getCenter(), spacing)?.map(({ text }) => text);
};

test('lines run through whole kilometres of the centre’s zone and carry their number', () => {
  // On the central meridian of zone 32, where an easting of 500 km is 9° exactly.
  expect(numbersIn(46.5, 8.995, 46.51, 9.005, 1000)).toEqual(['500', '5150']);
  const [line] = buildGridLines(makeBounds(46.5, 8.995, 46.51, 9.005), { lat: 46.505, lng: 9 }, 1000) ?? [];
  expect(line?.points).toHaveLength(9);
  for (const { lng } of line?.points ?? []) expect(lng).toBeCloseTo(9, 9);
  // The next zone begins at 12°.
  expect(numbersIn(46.5, 11.985, 46.51, 12.005, 1000)).toContain('730');
  expect(numbersIn(46.5, 11.995, 46.51, 12.015, 1000)).toContain('270');
});

test('a view across the equator or of half a continent gets no grid', () => {
  expect(numbersIn(-0.1, 9, 0.1, 9.2, 10_000)).toBeUndefined();
  expect(numbersIn(30, 0, 50, 20, 10_000)).toBeUndefined();
});
