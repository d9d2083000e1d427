/** Cuts the view into the areas that are gathered one by one. */
import type { ArchiveBounds } from '../../archives/archive-record';
import { boundsContain } from '../../archives/elevation-archives';

/** South, west, north and east, in degrees. */
export type GatherCell = [south: number, west: number, north: number, east: number];

const cellsPerDegree = 5;
const smallestCell = 0.04; // degrees
const maxCells = 400;
/** The most rows and columns. */
const maxSide = 22;

/** The lattice lines between which the cells lie; a longer part keeps its middle. */
function cutSide(from: number, to: number): { first: number; count: number; isCut: boolean } {
  const margin = 1e-6; // for edges that lie on a line but for rounding
  const first = Math.floor(from * cellsPerDegree + margin);
  const count = Math.max(1, Math.ceil(to * cellsPerDegree - margin) - first);
  if (count <= maxSide) return { first, count, isCut: false };
  const middle = ((from + to) / 2) * cellsPerDegree;
  return { first: Math.round(middle) - maxSide / 2, count: maxSide, isCut: true };
}

/** Undefined for areas that are too small to hold more than a server sends. */
export function quarterCell([south, west, north, east]: GatherCell): GatherCell[] | undefined {
  if (north - south < smallestCell) return undefined;
  const [lat, lon] = [(south + north) / 2, (west + east) / 2].map((edge) => Number(edge.toFixed(3)));
  return [
    [south, west, lat, lon],
    [south, lon, lat, east],
    [lat, west, north, lon],
    [lat, lon, north, east],
  ];
}

const degrees = (line: number): number => Number((line / cellsPerDegree).toFixed(3));
/** Beyond the date line the map shows the world again. */
const wrap = (column: number): number => {
  const columns = 360 * cellsPerDegree;
  return ((((column + columns / 2) % columns) + columns) % columns) - columns / 2;
};

/** Those nearest to the middle come first. `isCut` when the view holds more. */
export function gatherCellsForView(view: ArchiveBounds): { cells: GatherCell[]; isCut: boolean } {
  const south = Math.max(view.minLat, -85);
  const north = Math.min(view.maxLat, 85);
  if (view.maxLon <= view.minLon || north <= south) return { cells: [], isCut: false };
  const rows = cutSide(south, north);
  const columns = cutSide(view.minLon, view.maxLon);
  const middle = {
    row: ((south + north) / 2) * cellsPerDegree,
    column: ((view.minLon + view.maxLon) / 2) * cellsPerDegree,
  };
  const found: { cell: GatherCell; distance: number }[] = [];
  for (let row = rows.first; row < rows.first + rows.count; row++) {
    if (row < -85 * cellsPerDegree || row >= 85 * cellsPerDegree) continue;
    for (let column = columns.first; column < columns.first + columns.count; column++) {
      const west = wrap(column);
      found.push({
        cell: [degrees(row), degrees(west), degrees(row + 1), degrees(west + 1)],
        distance: Math.hypot(row + 0.5 - middle.row, column + 0.5 - middle.column),
      });
    }
  }
  const cells = found.sort((a, b) => a.distance - b.distance).map(({ cell }) => cell);
  return { cells: cells.slice(0, maxCells), isCut: rows.isCut || columns.isCut || cells.length > maxCells };
}

function readBox(box: string): ArchiveBounds {
  const [minLat, minLon, maxLat, maxLon] = box.split(',').map(Number);
  return { minLat, minLon, maxLat, maxLon };
}

/** Whether an area lies in one that was gathered; both are texts. */
export const boxContains = (gathered: string, box: string): boolean => boundsContain(readBox(gathered), readBox(box));
