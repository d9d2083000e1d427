/** The sheet with all tools. */
import { closePanel, togglePanel } from '../../ui/sheets';
import { startTrackRecording } from '../later-features';
import './tools-sheet.css';

export function toggleAddMenu(): void {
  const track = document.getElementById('toolsTrack');
  if (track) track.hidden = !startTrackRecording.isConnected();
  togglePanel('addObjMenu');
}

export const closeAddMenu = (): void => closePanel('addObjMenu');
