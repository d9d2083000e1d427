/** Asks for the heights along a line. */
import type { LatLng } from '../../core/geo/lat-lng';
import { lookupElevations } from '../elevation/elevation-lookup';
import { resampleLine } from './profile-path';

type Heights = {
  /** At even distances, in metres; null where nothing is known. */
  elevations: (number | null)[];
  /** Whether anybody on the network has answered for those. */
  isAnswered: boolean;
};

export async function lookupAlong(line: readonly LatLng[], count: number, signal: AbortSignal): Promise<Heights> {
  const places = resampleLine(line, count).map(({ lat, lng }) => [lat, lng] as const);
  let isAnswered = true;
  const elevations = await lookupElevations(places, signal, () => {
    isAnswered = false;
  });
  return { elevations, isAnswered };
}
