/** Directions over the ground. Bearings are degrees clockwise from true north, distances metres. */
import { normalizeDegrees } from './angles';
import type { LatLng } from './lat-lng';

const earthRadius = 6_371_000;
const radians = Math.PI / 180;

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
