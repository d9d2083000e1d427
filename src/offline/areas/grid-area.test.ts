/*
 * Checks that a view past the date line splits into parts inside ±180 degrees.
 */
import { expect, test } from 'vitest';
import { splitAtDateLine } from './grid-area';

// The part with the view's middle comes first: 175 to 190 has its middle at 182.5, so -180 to -170
// leads.
test.each<[view: [west: number, east: number], sides: [west: number, east: number][]]>([
  [[7, 8], [[7, 8]]],
  [[367, 368], [[7, 8]]],
  [
    [170, 185],
    [
      [170, 180],
      [-180, -175],
    ],
  ],
  [
    [175, 190],
    [
      [-180, -170],
      [175, 180],
    ],
  ],
  [
    [-185, -170],
    [
      [-180, -170],
      [175, 180],
    ],
  ],
  [[-200, 200], [[-180, 180]]],
])('the view %j is in the grid at %j', (view, sides) => {
  const areas = splitAtDateLine({ minLat: -89, maxLat: 10, minLon: view[0], maxLon: view[1] });
  expect(areas).toEqual(sides.map(([minLon, maxLon]) => ({ minLat: -85.0511, maxLat: 10, minLon, maxLon })));
});
