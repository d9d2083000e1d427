/** What plugins give to the workspace, which lies above them. */
import { createPluginHost } from '../plugins/host/host';
import type { PluginManager } from '../plugins/manager';
import '../plugins/panel/launchers';
import '../plugins/panel/plugins-panel';
import { listPointEntries } from '../plugins/host/point-menu';
import { listLaunchers, toolListeners } from '../plugins/panel/shown-tools';
import { setMapMenuExtras } from '../shell/desktop/context-menu';
import { setPluginToolbarTools } from '../shell/desktop/toolbar';
import { pluginLaunchers } from '../shell/palette-hooks';

// The function is connected and not its result, so each call lists the launchers of that moment.
pluginLaunchers.connect(listLaunchers);
// The toolbar is handed a finished list, so it needs a new one whenever the listeners are called.
toolListeners.add(() => setPluginToolbarTools(listLaunchers()));

export async function startPluginHost(): Promise<PluginManager> {
  const manager = await createPluginHost();
  // Set only after the host exists, because both the event and the entries need its manager.
  setMapMenuExtras((lat: number, lon: number) => {
    manager.deliver('longpress', { lat, lon }); // plugins needn't know what opens the menu
    return listPointEntries(manager);
  });
  return manager;
}
