/** The desktop workspace, with the menu of a point on the map. */

import { pageAction } from '../../ui/page-actions';
import { initDesktopShell } from './layout';

export { openDesktopContextMenu } from './context-menu';
export { saveMapAs as __dskSaveMap } from './save-shortcut';
export { focusSearch as __dskFocusSearch } from './search-box';
export { initDesktopShell };

export const __dskCloseHelp = pageAction('closeHelp');

export const start = initDesktopShell;
