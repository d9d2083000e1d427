/** Distances and directions over the ground. Bearings are degrees clockwise from true north, lengths metres. */
import { toLatLng } from './geo-helpers';
import type { LatLng, PointInput } from './lat-lng';

/** The angle in [0, 360). */
export const normalizeDegrees = (angle: number): number => ((angle % 360) + 360) % 360;

/** Of the sphere that is nearest to the earth. */
export const earthRadius = 6_371_000;
/** Of the sphere that map projections use. */
export const equatorRadius = 6_378_137;
const radians = Math.PI / 180;

/** The length of the shortest way. */
export function haversineDistance(from: PointInput, to: PointInput): number {
  const a = toLatLng(from);
  const b = toLatLng(to);
  const halfLat = Math.sin(((b.lat - a.lat) * radians) / 2);
  const halfLng = Math.sin(((b.lng - a.lng) * radians) / 2);
  const chord = halfLat ** 2 + Math.cos(a.lat * radians) * Math.cos(b.lat * radians) * halfLng ** 2;
  return 2 * earthRadius * Math.asin(Math.sqrt(Math.min(1, chord)));
}

/** The length of the way through all the points. */
export const lineLength = (points: readonly LatLng[]): number =>
  points.reduce((total, point, index) => total + (index > 0 ? haversineDistance(points[index - 1], point) : 0), 0);

/** The bearing at the start of the shortest way. */
export function initialBearing(from: LatLng, to: LatLng): number {
  const [lat1, lat2, turn] = [from.lat * radians, to.lat * radians, (to.lng - from.lng) * radians];
  const east = Math.sin(turn) * Math.cos(lat2);
  const north = Math.cos(lat1) * Math.sin(lat2) - Math.sin(lat1) * Math.cos(lat2) * Math.cos(turn);
  return normalizeDegrees(Math.atan2(east, north) / radians);
}

/** Its longitude counts on over the date line, so that a line to it stays in one piece. */
export function destinationPoint(from: LatLng, bearing: number, distance: number): LatLng {
  const [lat, direction, arc] = [from.lat * radians, bearing * radians, distance / earthRadius];
  const sine = Math.sin(lat) * Math.cos(arc) + Math.cos(lat) * Math.sin(arc) * Math.cos(direction);
  const east = Math.sin(direction) * Math.sin(arc) * Math.cos(lat);
  const north = Math.cos(arc) - Math.sin(lat) * sine;
  return { lat: Math.asin(sine) / radians, lng: from.lng + Math.atan2(east, north) / radians };
}

/** The same points, each at most half a turn from the one before: over the date line longitudes count on. */
export function unwrapLine(points: readonly LatLng[]): LatLng[] {
  let before = points[0]?.lng ?? 0;
  return points.map(({ lat, lng }) => {
    before = lng + 360 * Math.round((before - lng) / 360);
    return { lat, lng: before };
  });
}
