/** The locate button with its menu, and the map that follows the user. */
import { gpsChangeListeners } from '../position/gps-state';
import { watchMap } from './follow-modes';
import { renderHeadingReadout } from './heading-readout';
import { installLocateButton } from './locate-button';
import { redrawPosition } from './position-layer';

export { closeGpsActionsMenu, toggleGpsActions } from './gps-actions-menu';
export { tapCompassRose, toggleGPS } from './locate-button';

/** The map is there by now, and a receiver may have brought a position. */
export function start(): void {
  installLocateButton();
  watchMap();
  renderHeadingReadout();
  redrawPosition();
  document.addEventListener('visibilitychange', () => gpsChangeListeners.tell()); // the position may be old by then
}
