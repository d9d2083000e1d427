/** Guides the user to a point or along a line, from each position to the next, until they are there. */

import { formatCoordinate } from '../../core/geo/coordinate-format';
import { toLatLng } from '../../core/geo/geo-helpers';
import { haversineDistance } from '../../core/geo/great-circle';
import type { LatLng, PointInput } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { formatRecentTime } from '../../core/recent-time';
import { clearGlSource, drawGlPoints, removeGlOverlay } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { drawTopLine } from '../../map/drawing/top-layers';
import { currentMap } from '../../map/map-view';
import { startAdd } from '../../objects/drawing/drawing-tools';
import { resetDrawingTools } from '../../objects/drawing/tool-control';
import { addToolModes } from '../../objects/drawing/tool-state';
import { loadedAction } from '../../ui/page-actions';
import { showToast } from '../../ui/toasts';
import { gps, isPositionOld, shownFixAgeMs } from '../position/gps-state';
import {
  arrivalDistance,
  type Guidance,
  guideAlongLine,
  guideToPoint,
  type MeasuredLine,
  measureLine,
  type Progress,
} from './guidance';
import { hideNavBar, openNavBar, showGuidance } from './nav-bar';

/** A single point, or a line. */
type Target = MeasuredLine & { name: string };

const color = '#f97316';
/** On a line whose end is so near, the way that is left is the way back. */
const nearEnd = 50; // metres

const state = moduleState(() => ({
  target: null as Target | null,
  progress: null as Progress | null,
  /** Null while the position is unknown. */
  guidance: null as (Guidance & { position: LatLng }) | null,
}));

export function navigateToPoint(point: PointInput, name = translateText('Target')): void {
  startNavigation(name, [toLatLng(point)]);
}

/** Unless `reverse` says which way, someone at the end of the line is led back to its start. */
export function navigateAlongLine(line: readonly PointInput[], name = translateText('Route'), reverse?: boolean): void {
  const points = line.map(toLatLng);
  const position = gps.ownPosition?.getLatLng();
  const isNear = (point?: LatLng): boolean => !!position && !!point && haversineDistance(position, point) < nearEnd;
  if (reverse ?? (isNear(points.at(-1)) && !isNear(points[0]))) points.reverse();
  if (points.length > 0) startNavigation(name, points);
}

function startNavigation(name: string, points: LatLng[]): void {
  if (!gps.ownPosition) {
    askForPosition();
    return;
  }
  stopNavigation();
  state.target = { name, ...measureLine(points) };
  const end = points[points.length - 1];
  const coordinates = formatCoordinate(end);
  openNavBar(name, coordinates === name ? '' : `→ ${coordinates}`);
  currentMap()?.on('rotate', renderNavBar);
  drawTarget();
  updateNavigation();
}

function askForPosition(): void {
  const isSearching = gps.gpsMode !== 'off';
  showToast(isSearching ? translateText('Waiting for GPS fix…') : translateText('Enable GPS first'), { type: 'warn' });
}

/** After each position. */
export function updateNavigation(): void {
  const { target } = state;
  const position = gps.ownPosition?.getLatLng();
  if (!target || !position) return;
  if (target.points.length === 1) {
    state.guidance = { ...guideToPoint(position, target.points[0]), position };
  } else {
    const { progress, ...guidance } = guideAlongLine(position, target, state.progress);
    Object.assign(state, { progress, guidance: { ...guidance, position } });
  }
  drawPath();
  renderNavBar();
  if (state.guidance && state.guidance.distance < arrivalDistance) arrive(target);
}

function arrive({ name }: Target): void {
  stopNavigation();
  showToast(`${translateText('Arrived at destination')}: ${name}`, { type: 'warn' });
}

/** Also after each change of the heading, of the map's rotation and of the units, and when the position gets old. */
export function renderNavBar(): void {
  if (!state.guidance) return;
  const time = formatRecentTime(Date.now() - (shownFixAgeMs() ?? 0));
  const age = isPositionOld() ? translateText('Position from {time}', { time }) : '';
  showGuidance(state.guidance, gps.heading, currentMap()?.getBearing() ?? 0, age);
}

/** Without a position, the last distance would only seem to be true. */
export function pauseNavigation(): void {
  if (!state.target) return;
  state.guidance = null;
  showGuidance(null);
  drawPath();
}

export function stopNavigation(): void {
  Object.assign(state, { target: null, progress: null, guidance: null });
  hideNavBar();
  const map = currentMap();
  map?.off('rotate', renderNavBar);
  removeGlOverlay(map, 'gl-nav', ['gl-nav-line']);
  clearGlSource(map, 'gl-nav-end');
}

// The map

const drawPath = (): void =>
  drawTopLine(floors.paths + 3, 'gl-nav', state.guidance?.path ?? [], {
    'line-color': color,
    'line-width': 4,
    'line-opacity': 0.9,
  });

function drawTarget(): void {
  const end = state.target?.points.at(-1);
  if (!end) return;
  drawGlPoints(currentMap(), 'gl-nav-end', [end], color, { radius: 7, strokeWidth: 2.5, floor: floors.paths + 4 });
}

/** After a change of the basemap. */
export function redrawNavigation(): void {
  if (!state.target) return;
  drawPath();
  drawTarget();
}

// The tool that picks a target

const closeMeasure = loadedAction('closeMeasure');

export function startNavigatePick(): unknown {
  closeMeasure();
  if (gps.ownPosition) return startAdd('navigate-pick');
  return askForPosition();
}

addToolModes({
  'navigate-pick': {
    icon: 'br_locate_heading',
    hint: () => translateText('Tap the point to navigate to'),
    click(point) {
      resetDrawingTools();
      navigateToPoint(point, formatCoordinate(point));
    },
  },
});
