/** Points compared as the user sees them: in pixels of the map's view. */
import { unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { currentMap, projectToScreen } from '../../map/map-view';

type Pixel = { x: number; y: number };

/** How far a hand moves between two clicks, in pixels. */
const doubleClickReach = (): number => (matchMedia('(pointer: coarse)').matches ? 20 : 5);

const toPixels = (points: readonly LatLng[]): Pixel[] =>
  unwrapLine(points).map((point) => projectToScreen(currentMap(), point));

export function pixelDistance(first: LatLng, second: LatLng): number {
  const [a, b] = toPixels([first, second]);
  return Math.hypot(a.x - b.x, a.y - b.y);
}

/** Whether two clicks were a double click's. */
export const isSamePlace = (first: LatLng, second: LatLng): boolean =>
  pixelDistance(first, second) <= doubleClickReach();

/** Leaves out the points that are within `tolerance` pixels of the remaining line (Douglas-Peucker). */
export function simplifyStroke(points: readonly LatLng[], tolerance = 1.6): LatLng[] {
  if (points.length <= 2) return [...points];
  const pixels = toPixels(points);
  const kept = new Set([0, points.length - 1]);
  const ranges = [[0, points.length - 1]];
  for (let range = ranges.pop(); range; range = ranges.pop()) {
    const [start, end] = range;
    let farthest = start;
    let most = tolerance;
    for (let index = start + 1; index < end; index++) {
      const distance = distanceToSegment(pixels[index], pixels[start], pixels[end]);
      if (distance > most) [farthest, most] = [index, distance];
    }
    if (farthest === start) continue;
    kept.add(farthest);
    ranges.push([start, farthest], [farthest, end]);
  }
  return points.filter((_, index) => kept.has(index));
}

function distanceToSegment(point: Pixel, start: Pixel, end: Pixel): number {
  const [width, height] = [end.x - start.x, end.y - start.y];
  const square = width ** 2 + height ** 2;
  const along = square === 0 ? 0 : ((point.x - start.x) * width + (point.y - start.y) * height) / square;
  const part = Math.min(1, Math.max(0, along));
  return Math.hypot(point.x - start.x - part * width, point.y - start.y - part * height);
}
