/** The drawer, the command palette, and what the page's buttons do with the map at once. */
import { initDrawer } from './drawer';
import { initSwipeToClose } from './swipe-to-close';

export { closeCommandPalette, openCommandPalette } from './command-palette';
export { closeDrawer, toggleDrawer } from './drawer';
export { mapActionAt } from './map-action-at';
export { centerMapHere, copyCenterCoords, cycleCenter, dropMarkerAtGPS } from './quick-actions';

export function start(): void {
  initDrawer();
  initSwipeToClose();
}
