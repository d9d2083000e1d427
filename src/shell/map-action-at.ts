/** Does something at a point of the map, without a click there. */

import { formatCoordinate } from '../core/geo/coordinate-format';
import type { LatLng } from '../core/geo/lat-lng';
import { translateText } from '../core/i18n/translation';
import { currentMap } from '../map/map-view';
import { startAdd } from '../objects/drawing/drawing-tools';
import { placeMarkerOrClue } from '../objects/drawing/shape-tools';
import { handleToolMapClick, leaveDrawingTool } from '../objects/drawing/tool-control';
import { activeTool } from '../objects/drawing/tool-state';
import { showPointInfo } from '../objects/store/item-hooks';
import { copyText } from '../ui/copy-text';
import { pageAction } from '../ui/page-actions';
import { showToast } from '../ui/toasts';

/** A tool that arrives adds its action; menus leave out what isn't here. */
const actions = new Map<string, (point: LatLng) => Promise<void>>([
  ['copy', copyPoint],
  ['pointinfo', showPointInfo],
  ['marker', addMarker],
  ['line', (point) => startDrawing('line', point)],
  ['polygon', (point) => startDrawing('polygon', point)],
  ['distance', (point) => startDrawing('measure-dist', point)],
  ['area', (point) => startDrawing('measure-area', point)],
  ['profile', (point) => startDrawing('measure-profile', point)],
  ['photo', pageAction<[point: LatLng]>('startPhotoWaypoint')],
  ['viewshed', pageAction<[point: LatLng]>('startViewshed')],
]);

export const hasMapAction = (action: string): boolean => actions.has(action);

/**
 * An unknown action, a missing map or a coordinate that is NaN or infinite ends this quietly with
 * a resolved promise. The action itself is awaited, so its failure reaches the caller.
 */
export async function mapActionAt(action: string, lat: number, lng: number): Promise<void> {
  if (currentMap() && Number.isFinite(lat) && Number.isFinite(lng)) await actions.get(action)?.({ lat, lng });
}

async function copyPoint(point: LatLng): Promise<void> {
  if (await copyText(formatCoordinate(point))) showToast(translateText('Coordinates copied'));
  else showToast(translateText('Could not copy coordinates'), { type: 'warn' });
}

async function addMarker(point: LatLng): Promise<void> {
  // The tool in hand has to be left first. When that answers false, no marker is placed, and
  // nothing is said about it here.
  if (await leaveDrawingTool()) placeMarkerOrClue('marker', point);
}

/** The point is the tool's first click, unless the user stayed with the tool in hand. */
async function startDrawing(kind: string, latlng: LatLng): Promise<void> {
  // Awaited because the next line reads which tool is active after the start. `kind` must
  // therefore be a name that `activeTool` also uses, which is why the table passes `measure-dist`
  // and not `distance`.
  await startAdd(kind);
  // If another tool is still active, the point must not reach it, since it would count as a click
  // in that tool's own drawing.
  if (activeTool() === kind) handleToolMapClick({ latlng });
}
