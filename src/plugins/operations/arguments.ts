/** Read what plugins pass to operations. A value of the wrong type counts as missing. */

import { isRecord } from '../../core/is-record';
import type { Pair } from '../engine/host-services';
import type { PluginArguments, PluginRuntime } from '../engine/runtime';

export function pluginArgString(args: PluginArguments, name: string, standard = ''): string {
  const value = args[name];
  return typeof value === 'string' || typeof value === 'number' ? String(value) : standard;
}

export function pluginArgNumber<Standard>(args: PluginArguments, name: string, standard: Standard): number | Standard {
  const value = args[name];
  return typeof value === 'number' && Number.isFinite(value) ? value : standard;
}

export function argBool(args: PluginArguments, name: string, standard = false): boolean {
  const value = args[name];
  return typeof value === 'boolean' ? value : standard;
}

export const argList = (args: PluginArguments, name: string): unknown[] => {
  const value = args[name];
  return Array.isArray(value) ? value : [];
};

export const argRecord = (args: PluginArguments, name: string): PluginArguments => {
  const value = args[name];
  return isRecord(value) ? value : {};
};

/** The number of a function of the plugin's; 0 when there is none. */
export function argCallbackId(args: PluginArguments, name = 'fn'): number {
  const value = args[name];
  return Number(isRecord(value) ? value.$fn : value) || 0;
}

/** A pair with the latitude first, or a record; undefined for anything else. */
export function parseArgPoint(value: unknown): Pair | undefined {
  const [lat, lon] = Array.isArray(value) ? value : isRecord(value) ? [value.lat, value.lon] : [];
  return Number.isFinite(lat) && Number.isFinite(lon) ? [lat, lon] : undefined;
}

/** The options of a pane's row, with callbacks that call the plugin. */
export function wireCallbacks(plugin: PluginRuntime, options: PluginArguments, label: string): PluginArguments {
  const wire = ([name, value]: [string, unknown]): [string, unknown] => {
    if (!isRecord(value) || !Object.hasOwn(value, '$fn')) return [name, value];
    const fn = Number(value.$fn) || 0;
    return [name, (...args: unknown[]) => plugin.dispatch(fn, args, `${label} ${name}`)];
  };
  return Object.fromEntries(Object.entries(options).map(wire));
}
