/** The ground around a point, taken as flat: good enough to tell which part of a line is near. */
import { unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';

const metresPerDegree = 111_320;

/** How far a point is from a segment, and where on it the nearest place is: 0 at its start, 1 at its end. */
export function nearestOnSegment(point: LatLng, start: LatLng, end: LatLng): { distance: number; fraction: number } {
  const [centre, ...ends] = unwrapLine([point, start, end]);
  const eastward = metresPerDegree * Math.cos((point.lat * Math.PI) / 180);
  const [from, to] = ends.map(({ lat, lng }) => ({
    x: (lng - centre.lng) * eastward,
    y: (lat - centre.lat) * metresPerDegree,
  }));
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const squared = dx ** 2 + dy ** 2;
  const fraction = squared > 0 ? Math.min(1, Math.max(0, -(from.x * dx + from.y * dy) / squared)) : 0;
  return { distance: Math.hypot(from.x + fraction * dx, from.y + fraction * dy), fraction };
}

export const pointToSegmentMetres = (point: LatLng, start: LatLng, end: LatLng): number =>
  nearestOnSegment(point, start, end).distance;
