/** The saved maps. */
import { listenToFileChooser } from './saved-maps-panel';

export { persistMapFromDrawer, saveCurrentMap } from './save-map';
export { deleteSavedMap, exportSavedMap, loadSavedMap } from './saved-maps-list';
export { closeSavedMapsPanel, importSavedMap, openSavedMapsPanel } from './saved-maps-panel';

export const start = listenToFileChooser;
