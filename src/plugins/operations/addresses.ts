/** Where plugins may connect to. */
import { parseUrl } from '../../core/older-browsers';
import type { PluginRuntime } from '../engine/runtime';
import { pluginHostAllowed } from '../package/manifest';

export const isInDesktopShell = ({ surroundings }: PluginRuntime): boolean => surroundings.platform === 'desktop';

/** Also where the address doesn't name it. */
const portOf = ({ port, protocol }: URL | Location): string => port || (/^(http|ws):$/.test(protocol) ? '80' : '443');

/**
 * The desktop shell answers there, and opens connections of every kind: they have permissions of their own. The host
 * says nothing, since this computer has many names, and anybody can give it another one.
 */
const isShellRoute = (address: URL): boolean =>
  portOf(address) === portOf(globalThis.location) && /^\/+(_|%5f){2}/i.test(address.pathname);

/** Why the plugin may not reach this address; undefined when it may. */
function refuseAddress(plugin: PluginRuntime, address: URL, operation: string): string | undefined {
  if (!pluginHostAllowed(plugin.manifest, address.hostname)) {
    return `${operation}: ${address.hostname} is not in the plugin's "hosts" list`;
  }
  const isRefused = isInDesktopShell(plugin) && isShellRoute(address);
  return isRefused ? `${operation}: ${address.pathname} belongs to the app` : undefined;
}

const schemes = { http: ['http:', 'https:'], ws: ['ws:', 'wss:'] };

/** The parsed address. Fails, and says so in the log, when the plugin may not connect to it. */
export function checkNetworkAddress(
  plugin: PluginRuntime,
  url: string,
  operation: string,
  kind: keyof typeof schemes,
): URL {
  const address = parseUrl(url);
  if (!address || !schemes[kind].includes(address.protocol)) {
    const needed = kind === 'http' ? 'an http or https' : 'a ws or wss';
    return plugin.deny(`${operation} needs ${needed} address: ${url}`);
  }
  plugin.require('network', operation);
  denyRefused(plugin, address, operation);
  return address;
}

/** For an address to which the request was sent on, too. */
export function denyRefused(plugin: PluginRuntime, address: URL, operation: string): void {
  const refusal = refuseAddress(plugin, address, operation);
  if (refusal) plugin.deny(refusal);
}

/** The renderer fills in nothing but the path: `{s}` stays as it is. */
const tileHost = /^https?:\/\/([^/\\?#{}]|\{s\})+[/?]/i;

/** Fails when the plugin may not have tiles from there. */
export function checkTileAddress(plugin: PluginRuntime, template: string): void {
  const hasPlace = ['{z}', '{x}', '{y}'].every((part) => template.includes(part));
  const isSound = tileHost.test(template) && hasPlace && !template.includes('%{'); // which could make any letter
  // The renderer puts nothing in the place of some parts.
  for (const filling of ['0', '']) {
    const address = parseUrl(template.replaceAll('{s}', '0').replace(/\{[^{}]*\}/g, filling));
    if (!isSound || !address) throw new Error('map.tiles needs an http(s) URL template with {z}, {x} and {y}');
    const refusal = refuseAddress(plugin, address, 'map.tiles');
    if (refusal) throw new Error(refusal);
  }
}
