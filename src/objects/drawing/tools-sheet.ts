/** The sheet with all tools. */
import { preloadActions } from '../../ui/page-actions';
import { closePanel, togglePanel } from '../../ui/sheets';
import { startTrackRecording } from '../store/item-hooks';
import './tools-sheet.css';

const findSheet = (): HTMLElement | null => document.getElementById('addObjMenu');

export function toggleAddMenu(): void {
  const track = document.getElementById('toolsTrack');
  if (track) track.hidden = !startTrackRecording.exists();
  togglePanel('addObjMenu');
  const sheet = findSheet();
  if (sheet) preloadActions(sheet);
}

export const closeAddMenu = (): void => closePanel('addObjMenu');

/** The sheet leaves with the choice, though the tool may still have to load: the next tap is on the map. */
export function leaveSheetWithChoice(): void {
  findSheet()?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('.tools-btn')) closeAddMenu();
  });
}
