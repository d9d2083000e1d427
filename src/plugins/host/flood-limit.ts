/**
 * A plugin that speaks without end isn't heard for a while: otherwise its messages and questions would cover the switch
 * that turns it off.
 */
import { moduleState } from '../../core/module-state';
import type { PluginManifest } from '../package/manifest';

const most = 10;
const period = 60_000; // milliseconds

/** Each kind of speech has its own limit. The function fails once a plugin has reached it. */
export function createFloodLimit(kind: string): (plugin: PluginManifest) => void {
  const state = moduleState(() => ({ times: new WeakMap<PluginManifest, number[]>() }));
  return (plugin) => {
    const now = performance.now();
    const times = (state.times.get(plugin) ?? []).filter((time) => now - time < period);
    if (times.length >= most) throw new Error(`too many ${kind}`);
    state.times.set(plugin, [...times, now]);
  };
}
