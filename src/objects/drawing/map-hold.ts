/** The cursor of a tool, and the map held still under a finger that draws. */
import { holdGestures, isDragHeld } from '../../map/input/map-gestures';
import { currentMap } from '../../map/map-view';

/** Without a cursor the map has its own. */
export function setMapCursor(cursor: string): void {
  const container = currentMap()?.getContainer() ?? globalThis.document?.getElementById('map3d');
  if (!container) return;
  container.style.cursor = cursor;
  document.body.classList.toggle('map-tool-active', cursor !== '' && cursor !== 'default');
}

export const setTouchZoomLock = (on: boolean): void => holdGestures({ touchZoom: on });

/** While a tool is in use, the second of two quick taps is for the tool. */
export function setDoubleClickZoom(on: boolean): void {
  const zoom = currentMap()?.doubleClickZoom;
  if (on) zoom?.enable();
  else zoom?.disable();
}

export const isDragPanLocked = isDragHeld;

export function setDragPanLock(on: boolean): void {
  const map = currentMap();
  if (!map || on === isDragHeld()) return;
  holdGestures({ drag: on });
  for (const element of [map.getCanvas(), map.getCanvasContainer()]) element.style.touchAction = on ? 'none' : '';
}
