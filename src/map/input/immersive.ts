/** The immersive mode, in which nothing lies over the map. It ends with the page. */
import { isPanelOpen } from '../../ui/sheets';
import { activeTool, isMovingMarker } from '../map-hooks';
import './immersive.css';

export const isImmersive = (): boolean => document.documentElement.dataset.immersive === 'on';

/** Returns whether the mode is on now. */
export function toggleImmersive(): boolean {
  const isOn = !isImmersive();
  if (isOn) document.documentElement.dataset.immersive = 'on';
  else delete document.documentElement.dataset.immersive;
  return isOn;
}

/** A tool, an item being moved or an open panel needs the page's controls. */
export const isMapUiBlocked = (): boolean =>
  activeTool() !== null ||
  isMovingMarker() ||
  document.querySelector('[id$="Backdrop"].open, .right-drawer.open') !== null ||
  isPanelOpen('editDialog') ||
  isPanelOpen('settingsModal');
