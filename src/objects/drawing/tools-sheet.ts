/** The sheet with all tools. */
import { closePanel, togglePanel } from '../../ui/sheets';
import { startTrackRecording } from '../store/item-hooks';
import './tools-sheet.css';

export function toggleAddMenu(): void {
  const track = document.getElementById('toolsTrack');
  if (track) track.hidden = !startTrackRecording.exists();
  togglePanel('addObjMenu');
}

export const closeAddMenu = (): void => closePanel('addObjMenu');
