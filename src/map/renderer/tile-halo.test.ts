import { expect, test } from 'vitest';
import { computeHaloPad, haloTiers, isNearView } from './tile-halo';

const desktop = { width: 1000, height: 800, zoom: 10, ...haloTiers.full };

test.each([
  ['a desktop', desktop, { x: 450, y: 360 }],
  ['a small view on a phone', { width: 400, height: 300, zoom: 10, ...haloTiers.constrained }, { x: 256, y: 256 }],
  ['a severe device', { ...desktop, ...haloTiers.severe }, { x: 200, y: 160 }],
  ['a half tilted map', { ...desktop, pitch: 27.5 }, { x: 450, y: 180 }],
  ['a tilted map', { ...desktop, pitch: 60 }, { x: 450, y: 0 }],
  ['a wall of screens', { ...desktop, width: 5000 }, { x: 960, y: 360 }],
  ['the whole world', { ...desktop, zoom: 2 }, { x: 0, y: 0 }],
  ['a halo that is off', { ...desktop, frac: 0 }, { x: 0, y: 0 }],
])('the halo of %s', (_, view, pad) => {
  expect(computeHaloPad(view)).toEqual(pad);
});

test('tiles are drawn when they lie on the screen or close beside it', () => {
  // Zoom 2 with the middle of the world on a screen of 512 × 512 pixels: two tiles of zoom 3 each way.
  const mercatorMatrix = [8, 0, 0, 0, 0, -8, 0, 0, 0, 0, 1, 0, -4, 4, 0, 1];
  const view = { width: 512, height: 512, mercatorMatrix };
  const listColumns = (y: number, wrap = 0) =>
    [0, 1, 2, 3, 4, 5, 6, 7].filter((x) => isNearView(view, { wrap, canonical: { z: 3, x, y } }, 128));
  expect([1, 2, 3, 4, 5].map((y) => listColumns(y))).toEqual([
    [],
    [2, 3, 4, 5],
    [2, 3, 4, 5],
    [2, 3, 4, 5],
    [2, 3, 4, 5],
  ]);
  expect(listColumns(3, 1)).toEqual([]);
});

test('of a turned map, only the tiles under it are drawn', () => {
  const side = 8 * Math.SQRT1_2; // the view above, turned by 45 degrees
  const mercatorMatrix = [side, -side, 0, 0, -side, -side, 0, 0, 0, 0, 1, 0, 0, side, 0, 1];
  const view = { width: 512, height: 512, mercatorMatrix };
  const columns = [0, 1, 2, 3, 4, 5, 6, 7];
  const rows = columns.map((y) => columns.filter((x) => isNearView(view, { wrap: 0, canonical: { z: 3, x, y } }, 0)));
  expect(rows).toEqual([[], [], [3, 4], [2, 3, 4, 5], [2, 3, 4, 5], [3, 4], [], []]);
});
