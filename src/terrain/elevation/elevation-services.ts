/** The public services that tell the elevation of points, in the order in which they are asked. */
import type { LatLng } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import { anySignal } from '../../core/older-browsers';
import { services } from '../../core/services';
import { wait } from '../../core/timing';

export type ElevationService = {
  address(points: readonly LatLng[]): string;
  /** The list in the answer, one entry a point. */
  read(answer: never): unknown;
  /** For a single point, in milliseconds. */
  timeLimit: number;
  /** It takes only so many requests: single points wait for each other. */
  isPolite?: boolean;
};

const politePause = 1600; // ms from one request to the next

const state = moduleState(() => ({ lastPoliteRequest: 0 }));

const listOf = (points: readonly LatLng[], name: 'lat' | 'lng'): string =>
  points.map((point) => point[name].toFixed(5)).join(',');

const locationsOf = (points: readonly LatLng[]): string =>
  encodeURIComponent(points.map(({ lat, lng }) => `${lat.toFixed(6)},${lng.toFixed(6)}`).join('|'));

const readResults = ({ results }: { results?: { elevation?: unknown }[] }): unknown =>
  results?.map((result) => result?.elevation);

export const elevationServices: ElevationService[] = [
  {
    address: (points) =>
      `${services.openMeteo}/v1/elevation?latitude=${listOf(points, 'lat')}&longitude=${listOf(points, 'lng')}`,
    read: ({ elevation }: { elevation?: unknown }) => elevation,
    timeLimit: 4000,
  },
  {
    address: (points) => `${services.openTopoData}/v1/srtm30m?locations=${locationsOf(points)}`,
    read: readResults,
    timeLimit: 5000,
    isPolite: true,
  },
  {
    address: (points) => `${services.openElevation}/api/v1/lookup?locations=${locationsOf(points)}`,
    read: readResults,
    timeLimit: 5000,
  },
];

export async function waitForTurn({ isPolite }: ElevationService, signal: AbortSignal): Promise<void> {
  if (!isPolite) return;
  while (!signal.aborted) {
    const remaining = state.lastPoliteRequest + politePause - Date.now();
    if (remaining <= 0) break;
    await wait(remaining);
  }
  if (!signal.aborted) state.lastPoliteRequest = Date.now();
}

/** One value a point, as far as the answer has them. Empty when the service doesn't answer, or not with elevations. */
export async function askElevationService(
  service: ElevationService,
  points: readonly LatLng[],
  timeLimit: number,
  signal?: AbortSignal,
): Promise<unknown[]> {
  const limit = AbortSignal.timeout(timeLimit);
  try {
    const response = await fetch(service.address(points), {
      signal: anySignal(signal, limit),
    });
    const values = response.ok ? service.read((await response.json()) as never) : [];
    return Array.isArray(values) ? values : [];
  } catch {
    return []; // the next service is asked
  }
}
