/** What the command palette asks of features that aren't part of the app yet. */
import { hook } from '../core/hook';

export type PluginLauncher = { label: string; run: () => unknown };
/** One for each button of the running plugins, or for each panel of a plugin without buttons. */
export const pluginLaunchers = hook((): PluginLauncher[] => []);
