import { expect, test } from 'vitest';
import { findVisibleCells, gridSize, makeSightGrid, type ViewshedOptions } from './sight-lines';

const middle = gridSize / 2;
const usual: ViewshedOptions = { radiusM: 16_000, obsHeightM: 2, targetHeightM: 0, radioMode: false };

/** How far one sees to the east, in metres. */
function seeEast(heightAt: (distance: number) => number, options: Partial<ViewshedOptions> = {}): number[] {
  const chosen = { ...usual, ...options };
  const { cellSize } = makeSightGrid({ lat: 46, lng: 7 }, chosen.radiusM);
  const heights = Float32Array.from({ length: gridSize ** 2 }, (_, cell) =>
    heightAt(((cell % gridSize) - middle) * cellSize),
  );
  const visible = findVisibleCells(heights, cellSize, chosen);
  const row = visible?.subarray(middle * gridSize + middle, (middle + 1) * gridSize) ?? [];
  return [...row.entries()].filter(([, isSeen]) => isSeen).map(([column]) => column * cellSize);
}

test.each([
  ['the horizon', {}, 5048],
  ['the flatter horizon of radio waves', { radioMode: true }, 5829],
  ['the tops of distant people', { targetHeightM: 2 }, 10_096],
])('over a plain one sees as far as %s', (_, options, distance) => {
  const seen = seeEast(() => 100, options);
  expect(Math.abs((seen.at(-1) ?? 0) - distance)).toBeLessThan(130); // a cell
});

test('on an even slope all ground is in sight, in every direction', () => {
  const options = { ...usual, radiusM: 2000 };
  const { cellSize } = makeSightGrid({ lat: 46, lng: 7 }, options.radiusM);
  const placeOf = (cell: number) => [cell % gridSize, Math.floor(cell / gridSize)].map((part) => part - middle);
  const heights = Float32Array.from({ length: gridSize ** 2 }, (_, cell) => {
    const [east, south] = placeOf(cell);
    return cellSize * (0.3 * east + 0.35 * south);
  });
  const visible = findVisibleCells(heights, cellSize, options);
  const hidden = [...heights.keys()].filter((cell) => !visible?.[cell]);
  expect(hidden.filter((cell) => Math.hypot(...placeOf(cell)) * cellSize <= options.radiusM)).toEqual([]);
});

test('a wall hides the ground behind it, and a mountain rises above the wall', () => {
  const seen = seeEast((distance) => {
    if (distance > 1000 && distance < 1200) return 50;
    return distance > 3500 ? 600 : 0;
  });
  expect(seen.filter((distance) => distance > 1300 && distance < 3400)).toEqual([]);
  expect(seen.some((distance) => distance > 3500)).toBe(true);
});

test('the cell in the middle is the point of the observer, and without its height nothing is seen', () => {
  const { latitudes, longitudes } = makeSightGrid({ lat: 60, lng: -30 }, 8000);
  expect([latitudes[middle], longitudes[middle]]).toEqual([60, -30]);
  expect(seeEast((distance) => (distance === 0 ? Number.NaN : 0))).toEqual([]);
});
