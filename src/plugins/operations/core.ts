/** The plugin's log, what it can know of itself, and timers. */
import type { Kind } from '../engine/holdings';
import type { Operation, PluginRuntime } from '../engine/runtime';
import { API_LEVEL } from '../package/manifest';
import { argBool, argCallbackId, pluginArgNumber, pluginArgString } from './arguments';

/**
 * Timers are kept among the plugin's holdings, and the number they get there is what the plugin
 * stops them by. Starting one holds it first and winds it afterwards, because the timeout needs
 * that number. Each winding writes its handle into the held object, so stopping or ending a timer
 * reaches the timeout that is pending now.
 */
type Timer = { handle: ReturnType<typeof setTimeout> | undefined; fn: number; delay: number; repeats: boolean };
const timers: Kind<Timer> = { end: ({ handle }) => clearTimeout(handle) };

/** In milliseconds. */
const shortestPeriod = 10;

/** The time until the next run counts from the start of this one. */
function wind(plugin: PluginRuntime, id: number, timer: Timer): void {
  timer.handle = setTimeout(() => {
    if (timer.repeats) {
      // Winding comes before the dispatch so that the function can stop its own timer: the handle
      // is then already that of the next run.
      wind(plugin, id, timer);
      plugin.dispatch(timer.fn, [], 'setInterval');
    } else {
      // Taken out first, so a timer.stop from inside the function finds nothing and doesn't
      // release it a second time.
      plugin.held.take(timers, id);
      plugin.dispatch(timer.fn, [], 'setTimeout');
      plugin.release(timer.fn);
    }
  }, timer.delay);
}

export const coreOperations: Record<string, Operation> = {
  log: (plugin, args) => plugin.addLog(pluginArgString(args, 'level', 'info'), pluginArgString(args, 'text')),
  'plugin.info': ({ manifest, surroundings: { appVersion, ...surroundings } }) => ({
    id: manifest.id,
    name: manifest.name,
    version: manifest.version,
    ...surroundings,
    apiLevel: API_LEVEL,
    appVersion: appVersion || undefined,
    permissions: manifest.permissions,
  }),
  'timer.start'(plugin, args) {
    const repeats = argBool(args, 'repeat');
    // A repeating timer with 4.7 ms becomes 4, then 10; a single one stays at 4. Negative times
    // become 0.
    const delay = Math.max(Math.floor(pluginArgNumber(args, 'ms', 0)), repeats ? shortestPeriod : 0);
    const timer: Timer = { handle: undefined, fn: argCallbackId(args), delay, repeats };
    const id = plugin.held.add(timers, timer);
    wind(plugin, id, timer);
    return id;
  },
  'timer.stop'(plugin, args) {
    const timer = plugin.held.take(timers, pluginArgNumber(args, 'id', 0));
    if (!timer) return;
    clearTimeout(timer.handle);
    plugin.release(timer.fn);
  },
};
