/** The angle from true to magnetic north, from the world magnetic model. */
import { magvar } from 'magvar';
import type { LatLng } from './lat-lng';
import type { NorthReference } from './units';

/** Today's declination in degrees, east positive, to 0.1; 0 where the model has no answer. */
export function getMagneticDeclination(lat: number, lng: number): number {
  if (!Number.isFinite(lat) || !Number.isFinite(lng)) return 0;
  try {
    const declination = magvar(lat, lng);
    return Number.isFinite(declination) ? Math.round(declination * 10) / 10 : 0;
  } catch {
    return 0; // magnetic bearings then equal true ones
  }
}

/** Only magnetic bearings need the model. */
export const declinationForReference = (reference: NorthReference, point?: LatLng | null): number =>
  reference === 'magnetic' && point ? getMagneticDeclination(point.lat, point.lng) : 0;
