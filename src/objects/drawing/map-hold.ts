/** The cursor of a tool, and the map held still under a finger that draws. */
import { moduleState } from '../../core/module-state';
import { applyGestureSensitivity } from '../../map/map-creation';
import { currentMap } from '../../map/map-view';

const state = moduleState(() => ({ dragPanLocked: false }));

/** Without a cursor the map has its own. */
export function setMapCursor(cursor: string): void {
  const container = currentMap()?.getContainer() ?? globalThis.document?.getElementById('map3d');
  if (!container) return;
  container.style.cursor = cursor;
  document.body.classList.toggle('map-tool-active', cursor !== '' && cursor !== 'default');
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
