/** The plugins panel. What runs the plugins loads when it opens. */
export { pluginsGetPlugins } from './catalogue-dialog';
export { pluginsInstallFile, pluginsInstallLink, pluginsOpenFolder } from './install';
export { closePluginsPanel, openPluginsPanel, pluginsPanelBack } from './plugins-panel';
