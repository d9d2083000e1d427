/** The outline of everything within a distance of some points. Loaded when the buffer tool first needs it. */
import area from '@turf/area';
import circle from '@turf/circle';
import union from '@turf/union';
import type { Feature, MultiPolygon, Polygon, Position } from 'geojson';
import type { LatLng } from '../../core/geo/lat-lng';
import { buildCircleRing } from '../ring-geometry';

const circleSteps = 32;
const roughCircleSteps = 24;

const isUsable = ({ lat, lng }: LatLng): boolean => Number.isFinite(lat) && Number.isFinite(lng);

/** One ring around all the points, without a gap between those that lie far apart. */
export function coverWithBuffer(points: readonly LatLng[], radius: number): LatLng[] {
  const ring = computeBufferRing(points, radius);
  return points.every((point) => isInside(point, ring)) ? ring : hullOfCircles(points, radius);
}

/** The open outline of the circles around the points; where they don't touch, of the largest part. */
export function computeBufferRing(points: readonly LatLng[], radius: number): LatLng[] {
  const usable = Number.isFinite(radius) && radius > 0 ? points.filter(isUsable) : [];
  if (usable.length === 0) return [];
  try {
    return outerRing(uniteCircles(usable, radius));
  } catch {
    return hullOfCircles(usable, radius); // the union fails on some shapes
  }
}

function uniteCircles(points: readonly LatLng[], radius: number): Feature<Polygon | MultiPolygon> {
  const circles = points.map(
    ({ lat, lng }): Feature<Polygon | MultiPolygon> =>
      circle([lng, lat], radius, { steps: circleSteps, units: 'meters' }),
  );
  return circles.reduce((united, next) => union({ type: 'FeatureCollection', features: [united, next] }) ?? united);
}

function outerRing({ geometry }: Feature<Polygon | MultiPolygon>): LatLng[] {
  const parts = geometry.type === 'Polygon' ? [geometry.coordinates] : geometry.coordinates;
  const sizeOf = (coordinates: Position[][]): number => area({ type: 'Polygon', coordinates });
  const [ring] = parts.reduce((largest, part) => (sizeOf(part) > sizeOf(largest) ? part : largest));
  if (ring.length < 3) throw new Error('buffer ring invalid');
  const open = ring.map(([lng, lat]) => ({ lat, lng }));
  const [first, last] = [open[0], open[open.length - 1]];
  const isClosed = Math.abs(first.lat - last.lat) <= 1e-12 && Math.abs(first.lng - last.lng) <= 1e-12;
  return open.length > 3 && isClosed ? open.slice(0, -1) : open;
}

const hullOfCircles = (points: readonly LatLng[], radius: number): LatLng[] =>
  convexHull(points.flatMap((point) => buildCircleRing(point, radius, roughCircleSteps)));

/** Counter-clockwise, without the points between two corners; fewer than three points are returned as given. */
export function convexHull(points: readonly LatLng[]): LatLng[] {
  if (points.length < 3) return [...points];
  const sorted = [...points].sort((a, b) => a.lng - b.lng || a.lat - b.lat);
  return [...hullChain(sorted), ...hullChain(sorted.reverse())];
}

/** One side of the hull without its last point, with which the other side begins. */
function hullChain(points: readonly LatLng[]): LatLng[] {
  const chain: LatLng[] = [];
  for (const point of points) {
    while (chain.length >= 2 && !turnsLeft(chain[chain.length - 2], chain[chain.length - 1], point)) chain.pop();
    chain.push(point);
  }
  return chain.slice(0, -1);
}

const turnsLeft = (a: LatLng, b: LatLng, point: LatLng): boolean =>
  (b.lng - a.lng) * (point.lat - a.lat) - (b.lat - a.lat) * (point.lng - a.lng) > 0;

/** Counts the sides of the ring that a line to the east crosses. */
function isInside({ lat, lng }: LatLng, ring: readonly LatLng[]): boolean {
  const crossed = ring.filter((a, index) => {
    const b = ring[(index + 1) % ring.length];
    return a.lat > lat !== b.lat > lat && lng < a.lng + ((lat - a.lat) / (b.lat - a.lat)) * (b.lng - a.lng);
  });
  return crossed.length % 2 === 1;
}
