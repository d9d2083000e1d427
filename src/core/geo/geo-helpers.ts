/** Small conversions between the shapes in which the app meets points. */
import type { LatLng } from './lat-lng';

const finiteOrZero = (value: unknown): number => {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
};

/** A point from two numbers, a pair of latitude and longitude, or a record with any usual names for them. */
export function toLatLng(point: unknown, lng?: unknown): LatLng {
  if (point === null || point === undefined) return { lat: 0, lng: 0 };
  if (Array.isArray(point)) return { lat: Number(point[0]), lng: Number(point[1]) };
  if (typeof point !== 'object') return { lat: Number(point), lng: Number(lng) };
  const record = point as Record<string, unknown>;
  return {
    lat: finiteOrZero(record.lat ?? record.latitude),
    lng: finiteOrZero(record.lng ?? record.longitude ?? record.lon),
  };
}

/** Four decimals are about 11 m: near enough to share an elevation. */
export const roundLatLng4 = (lat: number, lng: number): [number, number] => [
  Number(lat.toFixed(4)),
  Number(lng.toFixed(4)),
];

/** The key of a point in the elevation cache. */
export const latLngKey = (lat: number, lng: number): string => roundLatLng4(lat, lng).join(',');

type ListedPoint = { lat?: number | null; lon?: number | null } | null | undefined;

/** The lines that remain where points are missing, as [longitude, latitude]; a single point is no line. */
export function splitPointRuns(points: readonly ListedPoint[]): [number, number][][] {
  const runs: [number, number][][] = [[]];
  for (const point of points) {
    if (typeof point?.lat === 'number' && typeof point.lon === 'number') runs.at(-1)?.push([point.lon, point.lat]);
    else runs.push([]);
  }
  return runs.filter((run) => run.length >= 2);
}
