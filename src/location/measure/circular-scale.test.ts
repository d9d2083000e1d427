/*
 * Checks the layout of the scale's rings, labels and compass letters as plain numbers, by changing
 * one value at a time in a shared view.
 */
import { expect, test } from 'vitest';
import { layOutScale, type ScaleView } from './circular-scale';

/**
 * At 10 metres per pixel, 100 pixels are 1 km, which gives the round rings below.
 */
const view: ScaleView = {
  width: 400,
  height: 400,
  centre: { x: 200, y: 200 },
  metresPerPixel: 10,
  bearing: 0,
  isMetric: true,
};
const textsOf = (changes: Partial<ScaleView>, part: 'letters' | 'labels') =>
  layOutScale({ ...view, ...changes })?.[part].map(({ text }) => text);

test('the rings are an even distance apart, and say it', () => {
  expect(layOutScale(view)?.radii).toEqual([100, 200, 300]);
  expect(textsOf({}, 'labels')).toEqual(['1 km', '2 km', '3 km']);
  expect(layOutScale({ ...view, width: 0 })).toBeNull();
});

test('a small rose has only the four main letters', () => {
  expect(textsOf({}, 'letters')).toHaveLength(8);
  // A kilometre is now about 77 pixels instead of 100.
  expect(textsOf({ metresPerPixel: 13 }, 'letters')).toEqual(['N', 'E', 'S', 'W']);
});

test('the rose turns with the map, the labels stay where they can be read', () => {
  const [straight, turned] = [0, 90].map((bearing) => layOutScale({ ...view, bearing }));
  expect(turned?.labels).toEqual(straight?.labels);
  // North comes first in the letters. With bearing 90 it moves from above the centre to its left,
  // to x 121.
  const [north] = turned?.letters ?? [];
  expect(north.x).toBeCloseTo(200 - 79); // east is up
  expect(north.y).toBeCloseTo(200);
});
