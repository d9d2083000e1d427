/** The cursor of a tool, and the map held still under a finger that draws. */
import { moduleState } from '../../core/module-state';
import { applyGestureSensitivity } from '../../map/input/gesture-sensitivity';
import { currentMap } from '../../map/map-view';

const state = moduleState(() => ({ dragPanLocked: false }));

/** Without a cursor the map has its own. */
export function setMapCursor(cursor: string): void {
  const container = currentMap()?.getContainer() ?? globalThis.document?.getElementById('map3d');
  if (!container) return;
  container.style.cursor = cursor;
  document.body.classList.toggle('map-tool-active', cursor !== '' && cursor !== 'default');
}

/** After a tap, one finger that is dragged would zoom the map. */
export function setTouchZoomLock(on: boolean): void {
  const zoom = currentMap()?.touchZoomRotate;
  if (on) zoom?.disable();
  else zoom?.enable();
}

/** While a tool is in use, the second of two quick taps is for the tool. */
export function setDoubleClickZoom(on: boolean): void {
  const zoom = currentMap()?.doubleClickZoom;
  if (on) zoom?.enable();
  else zoom?.disable();
}

export const isDragPanLocked = (): boolean => state.dragPanLocked;

export function setDragPanLock(on: boolean): void {
  const map = currentMap();
  if (!map || on === state.dragPanLocked) return;
  state.dragPanLocked = on;
  if (on) map.dragPan.disable();
  else {
    map.dragPan.enable();
    applyGestureSensitivity(map); // enabling forgets the glide
  }
  for (const element of [map.getCanvas(), map.getCanvasContainer()]) element.style.touchAction = on ? 'none' : '';
}
