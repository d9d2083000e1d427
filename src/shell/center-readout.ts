/** The line that says where the middle of the map is. */

import { formatCoordinate } from '../core/geo/coordinate-format';
import { moduleState } from '../core/module-state';
import * as hooks from '../map/map-hooks';
import { updateElevationReadout } from '../map/map-hooks';
import { currentMap } from '../map/map-view';

const state = moduleState(() => ({ elevationLookup: undefined as ReturnType<typeof setTimeout> | undefined }));

/** Changes the text that is there: a new one would cost the browser more, many times while the map moves. */
export function showText(selector: string, text: string): void {
  const element = document.querySelector(selector);
  if (!element || element.textContent === text) return;
  if (element.firstChild instanceof Text) element.firstChild.data = text;
  else element.textContent = text;
}

/** Writes the map's centre and zoom, and its elevation once the map has rested for half a second. */
export function renderCenterReadout(): void {
  const map = currentMap();
  if (!map) return;
  const centre = map.getCenter();
  showText('#sbCoords', formatCoordinate(centre));
  showText('#sbZoom .zoom-value', `Z${Math.round(map.getZoom())}`);
  clearTimeout(state.elevationLookup);
  state.elevationLookup = setTimeout(() => updateElevationReadout(centre), 500);
}

hooks.renderCenterReadout.connect(renderCenterReadout);
