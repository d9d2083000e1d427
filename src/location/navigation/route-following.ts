/** Warns, with a buzz, who has left the route that they follow. */
import { toLatLng } from '../../core/geo/geo-helpers';
import type { LatLng, PointInput } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import { pointToSegmentMetres } from './ground';

const mostOff = 60; // metres
const alertInterval = 15_000; // milliseconds

const state = moduleState(() => ({
  route: null as LatLng[] | null,
  /** A route planned at home is only left by those who have been on it. */
  hasBeenOnRoute: false,
  lastAlert: 0,
}));

export function navigateRoute(points: readonly PointInput[]): void {
  const route = points.length >= 2 ? points.map(toLatLng) : null;
  Object.assign(state, { route, hasBeenOnRoute: false, lastAlert: 0 });
}

export const stopNavigate = (): void => navigateRoute([]);

export function checkOffRoute(position: LatLng): void {
  const { route } = state;
  if (!route) return;
  const off = route
    .slice(1)
    .reduce((least, end, index) => Math.min(least, pointToSegmentMetres(position, route[index], end)), Infinity);
  if (off <= mostOff) state.hasBeenOnRoute = true;
  else if (state.hasBeenOnRoute && Date.now() - state.lastAlert > alertInterval) {
    state.lastAlert = Date.now();
    navigator.vibrate?.(400);
  }
}
