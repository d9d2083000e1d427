/** Finds the features near the view among tens of thousands: they are listed by cells of 0.2°. */
import type { ArchiveBounds as Box } from '../../archives/archive-record';
import { boundsIntersect } from '../../archives/elevation-archives';

type Entry<Found> = { feature: Found; box: Box };
export type PoiGrid<Found> = { cells: Map<number, Entry<Found>[]>; large: Entry<Found>[] };

const cellSize = 0.2; // degrees
/** What spans more is looked at for every view. */
const mostCells = 32;

export const createPoiGrid = <Found>(): PoiGrid<Found> => ({ cells: new Map(), large: [] });

/** The cells that a box touches, from west to east and in each column from south to north. */
function* cellsOf({ minLat, minLon, maxLat, maxLon }: Box): Generator<number> {
  for (let column = Math.floor(minLon / cellSize); column <= Math.floor(maxLon / cellSize); column++) {
    for (let row = Math.floor(minLat / cellSize); row <= Math.floor(maxLat / cellSize); row++)
      yield column * 1000 + row;
  }
}

const cellSpan = (from: number, to: number): number => Math.floor(to / cellSize) - Math.floor(from / cellSize);

export function addToGrid<Found>(grid: PoiGrid<Found>, feature: Found, box: Box): void {
  const entry = { feature, box };
  if (cellSpan(box.minLon, box.maxLon) > mostCells || cellSpan(box.minLat, box.maxLat) > mostCells) {
    grid.large.push(entry);
    return;
  }
  for (const cell of cellsOf(box)) {
    const listed = grid.cells.get(cell);
    if (listed) listed.push(entry);
    else grid.cells.set(cell, [entry]);
  }
}

/** Each feature once. */
export function findInGrid<Found>({ cells, large }: PoiGrid<Found>, view: Box): Set<Found> {
  const found = new Set<Found>();
  const take = (entries: readonly Entry<Found>[]): void => {
    for (const { feature, box } of entries) if (boundsIntersect(box, view)) found.add(feature);
  };
  for (const cell of cellsOf(view)) take(cells.get(cell) ?? []);
  take(large);
  return found;
}
