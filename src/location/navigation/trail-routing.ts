/** Ways along trails, from the deployment's routing service (a BRouter server). */
import type { LatLng } from '../../core/geo/lat-lng';
import { anySignal } from '../../core/older-browsers';
import { services } from '../../core/services';

const profile = 'hiking-mountain';
const answerLimit = 15_000; // milliseconds

/** An answer that is no route: asking again doesn't help. */
export class NoRouteError extends Error {}

/**
 * Rejects with `NoRouteError` when the service answered but has no usable route, and with another
 * error after a network failure, a timeout or a status from 500 up. The caller picks its message
 * by that.
 */
export async function findTrailRoute(waypoints: readonly LatLng[], signal: AbortSignal): Promise<LatLng[]> {
  // Longitude comes first: latitude 46.5 and longitude 8 become "8.000000,46.500000".
  const query = new URLSearchParams({
    lonlats: waypoints.map(({ lat, lng }) => `${lng.toFixed(6)},${lat.toFixed(6)}`).join('|'),
    profile,
    alternativeidx: '0',
    format: 'geojson',
  });
  const response = await fetch(`${services.trailRouting}/brouter?${query}`, {
    signal: anySignal(signal, AbortSignal.timeout(answerLimit)),
  });
  // Read before the status is checked, since the error text quotes its beginning.
  const answer = await response.text();
  if (!response.ok) {
    const fault = `trail routing answered ${response.status}: ${answer.slice(0, 200)}`;
    // Without a network the service worker answers with 503.
    throw response.status < 500 ? new NoRouteError(fault) : new Error(fault);
  }
  return readRoute(answer);
}

function readRoute(answer: string): LatLng[] {
  let geometry: { type?: unknown; coordinates?: unknown } | undefined;
  try {
    geometry = JSON.parse(answer)?.features?.[0]?.geometry;
  } catch {
    throw new NoRouteError('trail routing answered no JSON');
  }
  // Anything that isn't a line becomes an empty list and fails the length check below.
  const positions = geometry?.type === 'LineString' && Array.isArray(geometry.coordinates) ? geometry.coordinates : [];
  // A missing number turns into NaN, which fails the comparison.
  const isPosition = (position: unknown): boolean =>
    Array.isArray(position) && Math.abs(position[0]) <= 180 && Math.abs(position[1]) <= 90;
  if (positions.length < 2 || !positions.every(isPosition)) throw new NoRouteError('trail routing answered no line');
  // A height in third place is dropped: [8, 46.5, 1200] becomes latitude 46.5, longitude 8.
  return positions.map(([lng, lat]) => ({ lat: Number(lat), lng: Number(lng) }));
}
