/** The desktop workspace, with the menu of a point on the map. */
import { initDesktopShell } from './layout';

export { openDesktopContextMenu } from './context-menu';
export { saveMapAs as __dskSaveMap } from './save-map';
export { focusSearch as __dskFocusSearch } from './search-box';
export { initDesktopShell };

export const start = initDesktopShell;
