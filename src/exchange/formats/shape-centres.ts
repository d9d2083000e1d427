/** Files hold range rings and sectors as outlines. The centre follows from them. */
import type { Position } from 'geojson';
import type { LatLng } from '../../core/geo/lat-lng';
import { wrapLongitude } from '../../core/geo/utm';
import { buildSectorRing } from '../../objects/ring-geometry';
import { toPlace } from './read-items';

const isRing = (ring: unknown): ring is Position[] =>
  Array.isArray(ring) &&
  ring.length > 3 &&
  ring.every((place) => Number.isFinite(place?.[0]) && Number.isFinite(place?.[1]));

/** The outline goes on beyond the date line, a place doesn't. */
const placeAt = (lat: number, lng: number): LatLng | undefined => toPlace(lat, wrapLongitude(lng));

/** The middle of a circle. */
export function findRangeCentre(ring: unknown): LatLng | undefined {
  if (!isRing(ring)) return undefined;
  const middle = (axis: number): number => {
    const values = ring.map((place) => place[axis]);
    return (Math.min(...values) + Math.max(...values)) / 2;
  };
  return placeAt(middle(1), middle(0));
}

/** The outline begins on the outer arc, at the first bearing. */
export function findSectorCentre(ring: unknown, { b1, b2, outer }: Record<string, unknown>): LatLng | undefined {
  const isKnown = [b1, b2, outer].every((value) => typeof value === 'number' && Number.isFinite(value));
  if (!isRing(ring) || !isKnown) return undefined;
  const [lng, lat] = ring[0];
  const cornerFrom = (centre: LatLng): LatLng =>
    buildSectorRing(centre, b1 as number, b1 as number, outer as number, 0)[0];
  const centreLat = lat - cornerFrom({ lat: 0, lng: 0 }).lat;
  return placeAt(centreLat, lng - cornerFrom({ lat: centreLat, lng: 0 }).lng);
}
