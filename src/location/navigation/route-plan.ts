/** Plans a route: the user taps waypoints, which trails join where the routing service knows some, else straight lines. */
import { recordError } from '../../core/error-log';
import { unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { drawGlLine, removeGlOverlay } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { currentMap } from '../../map/map-view';
import { showDrawingStatus } from '../../objects/drawing/drawing-bar';
import { startAdd } from '../../objects/drawing/drawing-tools';
import { isSamePlace } from '../../objects/drawing/screen-line';
import { endDrawing, redrawSketch } from '../../objects/drawing/tool-control';
import { addToolModes, sketch } from '../../objects/drawing/tool-state';
import { openObjectEditor } from '../../objects/editor/edit-dialog';
import { showToast } from '../../ui/toasts';
import { navigateRoute } from './route-following';
import { findTrailRoute, NoRouteError } from './trail-routing';

const color = '#2563eb';

/**
 * The waypoints in `sketch` are what the user tapped; `route` is derived from them and is what
 * gets drawn and saved.
 */
const state = moduleState(() => ({
  route: [] as LatLng[],
  isSnapped: false,
  /** The request for the points as they are now. */
  search: null as { stop: AbortController; end: Promise<void> } | null,
  /** Why the route is straight, as the user knows it. */
  told: '',
}));

export const startRoutePlan = (): Promise<void> => startAdd('route');

export function routePlanHint(): string {
  const count = sketch.routeWaypoints.length;
  if (count === 0) return translateText('Tap waypoints to plan a route that follows trails');
  if (count === 1) return '1 waypoint — tap another to route between them';
  return `${count} waypoints — Done to save the route, Exit to discard`;
}

function addWaypoint(point: LatLng): void {
  // A repeated point would add a stretch of no length and send another request.
  const last = sketch.routeWaypoints.at(-1);
  if (last && isSamePlace(last, point)) return; // a double click
  sketch.routeWaypoints.push(point);
  routePlannedWaypoints();
  redrawSketch();
}

/** Joins the points by straight lines, until an answer of the routing service is there. */
export function routePlannedWaypoints(): void {
  // Comes first, so that an answer for the earlier points finds its signal aborted and can't
  // replace the newer route.
  state.search?.stop.abort();
  state.search = null;
  // A copy, because `addWaypoint` pushes to the array in `sketch` and would otherwise change the
  // route and the running request too.
  showRoute([...sketch.routeWaypoints], false);
  if (state.route.length < 2 || !settings.snapTo || !services.trailRouting) return;
  if (!isOnline()) {
    tellOnce(noAnswer());
    return;
  }
  const stop = new AbortController();
  // `showRoute` has just set `state.route` to the waypoints, so these are what is sent. A failed
  // request is caught inside, which lets `saveRoutePlan` await `end` without handling errors.
  state.search = { stop, end: snapToTrails(state.route, stop.signal) };
}

async function snapToTrails(waypoints: LatLng[], signal: AbortSignal): Promise<void> {
  try {
    const route = await findTrailRoute(waypoints, signal);
    if (signal.aborted) return;
    showRoute(route, true);
    state.told = '';
  } catch (error) {
    // Aborting rejects the request as well, but the user has merely moved on. A timeout has its
    // own signal and is still reported.
    if (signal.aborted) return;
    recordError(error, 'route-resnap', 'warn');
    const noTrail = translateText('No trail was found between these points, so the route is straight.');
    tellOnce(error instanceof NoRouteError ? noTrail : noAnswer());
  }
}

const noAnswer = (): string => translateText('Trails could not be loaded, so the route is straight.');

/** Not for each point that follows. */
function tellOnce(reason: string): void {
  // For example, two failed loads followed by an answer without a trail give two toasts, not
  // three.
  if (reason !== state.told) showToast(reason, { type: 'warn' });
  state.told = reason;
}

function showRoute(route: LatLng[], isSnapped: boolean): void {
  Object.assign(state, { route, isSnapped });
  redrawRoutePlan();
}

/** Also after a change of the basemap. */
export function redrawRoutePlan(): void {
  const { route, isSnapped } = state;
  if (route.length < 2) {
    removeGlOverlay(currentMap(), 'gl-route', ['gl-route-line']);
    return;
  }
  // GeoJSON wants the longitude first.
  const path = unwrapLine(route).map(({ lat, lng }): [number, number] => [lng, lat]);
  // A dash of 1 with a gap of 0 is a solid line, for trails; straight guesses are drawn with gaps.
  drawGlLine(currentMap(), 'gl-route', path, color, {
    width: 4,
    dash: isSnapped ? [1, 0] : [6, 5],
    floor: floors.drafts,
  });
}

/** Done: opens the new item, and follows the route from here on. */
async function saveRoutePlan(): Promise<void> {
  if (state.route.length < 2) {
    showToast(translateText('Add at least two waypoints before saving the route'), { type: 'warn', duration: 4000 });
    redrawSketch();
    return;
  }
  const { search } = state;
  // If the search has already failed, its promise is settled and the straight route is saved
  // without delay.
  if (search && !state.isSnapped) {
    showDrawingStatus(translateText('Looking for trails…'));
    await search.end;
    // During the wait the tool may have been left or a point changed, which replaces
    // `state.search`. Saving then would store a route that the user didn't ask for.
    if (sketch.activeTool !== 'route' || state.search !== search) return; // the user went on
  }
  // Read only after the wait, when trails may have replaced the straight line. `showRoute` sets a
  // new array instead of changing this one, so it stays whole when the plan is reset.
  const latlngs = state.route;
  endDrawing();
  openObjectEditor({ type: 'line', latlngs, color, name: 'Planned route' });
  navigateRoute(latlngs);
}

function resetRoutePlan(): void {
  // With no waypoints left, the next call aborts the search and removes the line from the map.
  sketch.routeWaypoints = [];
  routePlannedWaypoints();
  state.told = '';
}

addToolModes({
  route: {
    icon: 'line',
    hint: routePlanHint,
    click: addWaypoint,
    finish: saveRoutePlan,
    // A function, because `resetRoutePlan` puts a new array in place and a stored one would be out
    // of date.
    steps: () => sketch.routeWaypoints,
    // While a point is being dragged only straight lines are drawn; the service is asked once the
    // drag is over.
    pointsChanged: (isDragging) =>
      isDragging ? showRoute([...sketch.routeWaypoints], false) : routePlannedWaypoints(),
    cancel: resetRoutePlan,
  },
});
