/** The outlines of search shapes. Bearings are degrees clockwise from north, radii metres. */
import { equatorRadius } from '../core/geo/great-circle';
import type { LatLng } from '../core/geo/lat-lng';
import type { MapObject } from './store/map-object';

const metresPerDegree = 111_320;
const sectorSteps = 32;
const toRadians = (degrees: number): number => (degrees * Math.PI) / 180;
const toDegrees = (radians: number): number => (radians * 180) / Math.PI;

function buildArc({ lat, lng }: LatLng, b1: number, b2: number, radius: number, steps = sectorSteps): LatLng[] {
  const height = radius / metresPerDegree;
  const width = height / Math.cos(toRadians(lat));
  return Array.from({ length: steps + 1 }, (_, step) => {
    const angle = toRadians(b1 + ((b2 - b1) * step) / steps);
    return { lat: lat + height * Math.cos(angle), lng: lng + width * Math.sin(angle) };
  });
}

/**
 * The open outline of a wedge, or of a piece of a ring when there is an inner radius. It covers the angles between the
 * two numbers: a sector over north ends beyond 360.
 */
export function buildSectorRing(centre: LatLng, b1: number, b2: number, outer: number, inner: number): LatLng[] {
  const outerArc = buildArc(centre, b1, b2, outer);
  return inner > 0 ? [...outerArc, ...buildArc(centre, b1, b2, inner).reverse()] : [...outerArc, centre];
}

/** A closed circle of `count` sides as pairs of longitude and latitude. */
export function makeCircleRing(lat: number, lng: number, radius: number, count = 64): [lng: number, lat: number][] {
  const height = toDegrees(radius / equatorRadius);
  const width = height / Math.cos(toRadians(lat));
  const ring = Array.from({ length: count }, (_, step): [number, number] => {
    const angle = (step / count) * 2 * Math.PI;
    return [lng + width * Math.sin(angle), lat + height * Math.cos(angle)];
  });
  return [...ring, [...ring[0]]];
}

/** An open circle of `count` corners, clockwise from north. */
export const buildCircleRing = (centre: LatLng, radius: number, count = 72): LatLng[] =>
  buildArc(centre, 0, 360, radius, count).slice(0, -1);

/** Items come from strangers too: one has this many rings at most. */
const mostRings = 64;

/** The radii of range rings: those chosen, or as many as wanted at equal distances. */
export function rangeRingRadii({ customRadii, rings, spacing }: Pick<MapObject, 'customRadii' | 'rings' | 'spacing'>) {
  if (customRadii) return customRadii.slice(0, mostRings);
  const count = Math.min(mostRings, Math.max(0, rings ?? 3));
  return Array.from({ length: count }, (_, ring) => (ring + 1) * (spacing ?? 500));
}
