/**
 * The plugins of this page. They and all that they need load when the first of them is wanted: at the start when the user
 * has installed some, or by their panel.
 */
import { hook } from '../core/hook';
import { createListeners } from '../core/listeners';
import { moduleState } from '../core/module-state';
import type { PluginManager } from './manager';

/** Told whenever a plugin or its state has changed. */
export const pluginListeners = createListeners('plugins-changed');
export const pluginLogListeners = createListeners<[id: string, line: string]>('plugin-log');

/** Connected by the app, which brings what lies above this folder. */
export const createPluginManager = hook(async (): Promise<PluginManager> => {
  throw new Error('This page has no plugins.');
});

const state = moduleState(() => ({ manager: undefined as Promise<PluginManager> | undefined }));

/** Knows the installed plugins by then; they may still be starting. The next call tries again after a failure. */
export function pluginManager(): Promise<PluginManager> {
  state.manager ??= createPluginManager().catch((error) => {
    state.manager = undefined;
    throw error;
  });
  return state.manager;
}
