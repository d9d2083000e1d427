/** The page actions of the frame: the drawer, and the menu at the locate button. */
import { closeGpsActionsMenu, toggleGpsActions } from '../location/gps-actions-menu';
import { closeOtherSheets, closePanel, togglePanel } from '../ui/sheets';

export const frameActions = {
  closeOtherSheets,
  toggleDrawer: () => togglePanel('drawer'),
  closeDrawer: () => closePanel('drawer'),
  toggleGpsActions,
  closeGpsActionsMenu,
};
