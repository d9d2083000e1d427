/** What plugins give to the workspace, which lies above them. */
import { listLaunchers, toolListeners } from '../plugins/panel/shown-tools';
import { setPluginToolbarTools } from '../shell/desktop/toolbar';
import { pluginLaunchers } from '../shell/palette-hooks';
import '../plugins/panel/launchers';

export { createPluginHost } from '../plugins/host';

pluginLaunchers.connect(listLaunchers);
toolListeners.add(() => setPluginToolbarTools(listLaunchers()));
