/** The ground around a point, taken as flat: good enough to tell which part of a line is near. */
import type { LatLng } from '../../core/geo/lat-lng';

const metresPerDegree = 111_320;

/**
 * How far a point is from a segment, and where on it the nearest place is: 0 at its start, 1 at its end. It runs for each
 * point of long tracks with each position, so it makes no lists.
 */
export function nearestOnSegment(point: LatLng, start: LatLng, end: LatLng): { distance: number; fraction: number } {
  const eastward = metresPerDegree * Math.cos((point.lat * Math.PI) / 180);
  const startX = eastward * shortWay(start.lng - point.lng);
  const startY = metresPerDegree * (start.lat - point.lat);
  const dx = eastward * shortWay(end.lng - start.lng);
  const dy = metresPerDegree * (end.lat - start.lat);
  const squared = dx * dx + dy * dy;
  const fraction = squared > 0 ? Math.min(1, Math.max(0, -(startX * dx + startY * dy) / squared)) : 0;
  return { distance: Math.hypot(startX + fraction * dx, startY + fraction * dy), fraction };
}

/** Over the date line. */
const shortWay = (degrees: number): number => degrees - 360 * Math.round(degrees / 360);

export const pointToSegmentMetres = (point: LatLng, start: LatLng, end: LatLng): number =>
  nearestOnSegment(point, start, end).distance;
