/*
 * Checks how a view is cut into cells of 0.2° and which of them are kept. The views are plain
 * boxes, so no map is needed.
 */
import { expect, test } from 'vitest';
import { boxContains, gatherCellsForView } from './gather-cells';

const view = (minLat: number, minLon: number, maxLat: number, maxLon: number) => ({ minLat, minLon, maxLat, maxLon });

test('the cells cover the whole view, nearest to its middle first', () => {
  const { cells, isCut } = gatherCellsForView(view(46, 8, 48, 10));
  // Two degrees at 5 cells each make 10 rows and 10 columns.
  expect([cells.length, isCut]).toEqual([100, false]);
  expect(cells[0]).toEqual([46.8, 8.8, 47, 9]);
  expect(cells.at(-1)).toEqual([47.8, 9.8, 48, 10]);
  // A street's view across a line of the lattice
  expect(gatherCellsForView(view(46.17, 7.99, 46.18, 8.01)).cells).toEqual([
    [46, 7.8, 46.2, 8],
    [46, 8, 46.2, 8.2],
  ]);
});

test('of a larger view, its middle is gathered', () => {
  const { cells, isCut } = gatherCellsForView(view(40, 0, 46, 6));
  // Six degrees would need 30 rows and columns; each side is cut to 22, and of those 484 cells the
  // nearest 400 stay.
  expect([cells.length, isCut]).toEqual([400, true]);
  expect(gatherCellsForView(view(-60, 8, 60, 8.2))).toMatchObject({ cells: { length: 22 }, isCut: true });
  // North is capped at 85°, which lies below this view's south, so nothing is left.
  expect(gatherCellsForView(view(86, 8, 87, 9)).cells).toEqual([]);
});

test('a view across the date line has cells on both sides', () => {
  const { cells } = gatherCellsForView(view(-17, 179.9, -16.9, 180.1));
  expect(cells.map(([, west]) => west)).toEqual([179.8, -180]);
});

test('boxes are compared as numbers', () => {
  // Compared as texts, "10.2" would come before "9.8" and the box would seem to stick out.
  expect(boxContains('9.4,8,10.2,9', '9.6,8.2,9.8,8.4')).toBe(true);
  expect(boxContains('9.4,8,10.2,9', '10,8.2,10.4,8.4')).toBe(false);
});
