import { expect, test } from 'vitest';
import { collectRingTiles, orderZoomsFromCentre, shrinkTileRect, tilesInRing } from './tile-rects';

const corner = { x0: 0, x1: 0, y0: 0, y1: 0 };

test('a ring at the corner of the world has only the tiles that exist', () => {
  expect(tilesInRing(corner, 1, 1)).toEqual([
    { x: 0, y: 1 },
    { x: 1, y: 1 },
    { x: 1, y: 0 },
  ]);
  expect(tilesInRing({ ...corner, x1: -1 }, 0, 1)).toEqual([]);
});

test('near rings of all levels come before far rings of any, each tile once, up to the cap', () => {
  const rect = { x0: 8, x1: 8, y0: 8, y1: 8 };
  const near = { z: 4, rect, buf: 1, maxIdx: 15 };
  const far = { z: 5, rect, buf: 2, maxIdx: 31 };
  const tiles = collectRingTiles([near, far, near], 100);
  expect(tiles.map(({ z }) => z).join('')).toBe(`45${'4'.repeat(8)}${'5'.repeat(8)}${'5'.repeat(16)}`);
  expect(collectRingTiles([near, far], 10)).toEqual(tiles.slice(0, 10));
  expect(collectRingTiles([near], 0)).toEqual([]);
  expect(collectRingTiles([], 10)).toEqual([]);
});

test('a shrunk rectangle keeps the middle and at least one tile', () => {
  const rect = { x0: 10, x1: 19, y0: 0, y1: 2 };
  expect(shrinkTileRect(rect, 0.6)).toEqual({ x0: 12, x1: 17, y0: 0, y1: 1 });
  expect(shrinkTileRect(rect, -1)).toEqual({ x0: 14, x1: 14, y0: 1, y1: 1 });
});

test.each([
  [12, [12, 11, 13, 10, 14]],
  [16, [14, 13, 12, 11, 10]],
  [10, [10, 11, 12, 13, 14]],
])('from zoom %i, the zooms 10 to 14 are taken by their distance', (centre, zooms) => {
  expect(orderZoomsFromCentre(10, 14, centre)).toEqual(zooms);
});
