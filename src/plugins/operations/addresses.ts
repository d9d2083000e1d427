/** Where plugins may connect to. */
import type { PluginRuntime } from '../engine/runtime';
import { pluginHostAllowed } from '../package/manifest';

const ownComputer = /^(localhost|.*\.localhost|127\..*|0\.0\.0\.0|\[::1?\])$/;

/** The desktop shell answers there, and opens connections of every kind: they have permissions of their own. */
function isShellRoute({ host, hostname, pathname }: URL): boolean {
  const isNear = host === globalThis.location?.host || ownComputer.test(hostname);
  return isNear && /^\/+(_|%5f){2}/i.test(pathname);
}

/** Why the plugin may not reach the host of this address; undefined when it may. */
export function refuseHost({ manifest }: PluginRuntime, address: URL, operation: string): string | undefined {
  if (!pluginHostAllowed(manifest, address.hostname)) {
    return `${operation}: ${address.hostname} is not in the plugin's "hosts" list`;
  }
  return isShellRoute(address) ? `${operation}: ${address.pathname} belongs to the app` : undefined;
}

const schemes = { http: ['http:', 'https:'], ws: ['ws:', 'wss:'] };

/** The parsed address. Fails, and says so in the log, when the plugin may not connect to it. */
export function checkNetworkAddress(
  plugin: PluginRuntime,
  url: string,
  operation: string,
  kind: keyof typeof schemes,
): URL {
  const address = URL.parse(url);
  if (!address || !schemes[kind].includes(address.protocol)) {
    const needed = kind === 'http' ? 'an http or https' : 'a ws or wss';
    return plugin.deny(`${operation} needs ${needed} address: ${url}`);
  }
  plugin.require('network', operation);
  const refusal = refuseHost(plugin, address, operation);
  return refusal ? plugin.deny(refusal) : address;
}
