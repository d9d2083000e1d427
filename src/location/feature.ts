/** The menu at the locate button. */
export { closeGpsActionsMenu, toggleGpsActions } from './gps-actions-menu';
