/** The menu of a point on the map. */
export { openDesktopContextMenu } from './context-menu';
