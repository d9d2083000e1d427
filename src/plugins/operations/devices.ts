/** Radios and other devices on a cable, in the network or by Bluetooth. */
import { errorText } from '../../core/error-text';
import type { Kind } from '../engine/holdings';
import type { DeviceChannel, DeviceEvent } from '../engine/host-services';
import type { Operation, PluginArguments, PluginRuntime } from '../engine/runtime';
import { argCallbackId, pluginArgNumber, pluginArgString } from './arguments';

/**
 * Plugins reach devices through channels that the host opens and the plugin's holdings keep.
 * Opening one gives the plugin a number, and writing, reading, subscribing and closing find the
 * channel by it. What the device reports goes the other way, as events dispatched to the function
 * given at opening. A closed or failed channel leaves the holdings before the plugin hears of it.
 */
const channels: Kind<DeviceChannel> = { end: (channel) => channel.close() };

/**
 * A missing number counts as 0. If no channel is held under the number, the operation fails before
 * it touches a device.
 */
function channelOf(plugin: PluginRuntime, args: PluginArguments): DeviceChannel {
  const channel = plugin.held.get(channels, pluginArgNumber(args, 'id', 0));
  if (!channel) throw new Error('the device is not open');
  return channel;
}

function open(plugin: PluginRuntime, args: PluginArguments): number {
  const { devices } = plugin.host;
  if (!devices) throw new Error('This version of the app cannot reach devices.');
  const fn = argCallbackId(args);
  // Later: the plugin doesn't know the channel's number yet.
  const onEvent = (event: DeviceEvent, data: unknown): void =>
    plugin.later(() => {
      // Events that were still waiting when the channel went are dropped. The delay also matters
      // to the code itself: reading the constant below before it has its value would throw.
      if (!plugin.held.get(channels, id)) return;
      // The first "close" or "error" takes the channel out, so the plugin hears of one ending
      // only: an "error" followed by a "close" arrives as just the "error".
      if (event === 'close' || event === 'error') plugin.held.take(channels, id)?.close();
      plugin.dispatch(fn, [event, data ?? null], 'device');
    });
  const request = {
    kind: pluginArgString(args, 'kind'),
    id: pluginArgString(args, 'id'),
    baud: pluginArgNumber(args, 'baud', 115_200),
    host: pluginArgString(args, 'host'),
    port: pluginArgNumber(args, 'port', 0),
    service: pluginArgString(args, 'service'),
  };
  const id = plugin.held.add(channels, devices.open(request, onEvent));
  return id;
}

/**
 * Listing ports, scanning and opening ask for the permission. The operations on a channel don't
 * ask again, since they find only what opening has put among the holdings.
 */
export const deviceOperations: Record<string, Operation> = {
  'device.kinds': ({ host }) => host.devices?.kinds() ?? [],
  'device.serialPorts'(plugin, args) {
    plugin.require('devices', 'device.serialPorts');
    return plugin.answer(args, async () => plugin.host.devices?.serialPorts() ?? []);
  },
  'device.bleScan'(plugin, args) {
    plugin.require('devices', 'device.bleScan');
    const { devices } = plugin.host;
    // Scanning fails where there is no access to devices, while listing kinds or ports gives an
    // empty list.
    if (!devices) throw new Error('Bluetooth is not available here.');
    return plugin.answer(args, async () => devices.bleScan({ service: pluginArgString(args, 'service') }));
  },
  'device.open'(plugin, args) {
    plugin.require('devices', 'device.open');
    return open(plugin, args);
  },
  'device.write'(plugin, args) {
    const characteristic = pluginArgString(args, 'characteristic') || undefined;
    // An unknown channel fails here at once. Otherwise the answer is true before the writing is
    // done, and a later failure shows only in the plugin's log.
    const writing = channelOf(plugin, args).write(pluginArgString(args, 'data'), characteristic);
    writing.catch((error) => plugin.addLog('warn', `device write failed: ${errorText(error)}`));
    return true;
  },
  'device.read'(plugin, args) {
    // Looked up before the answer is begun, so a device that isn't open fails the operation
    // itself.
    const channel = channelOf(plugin, args);
    return plugin.answer(args, async () => channel.read(pluginArgString(args, 'characteristic')));
  },
  'device.subscribe'(plugin, args) {
    const channel = channelOf(plugin, args);
    return plugin.answer(args, async () => channel.subscribe(pluginArgString(args, 'characteristic')));
  },
  'device.close': (plugin, args) => plugin.held.take(channels, pluginArgNumber(args, 'id', 0))?.close(),
};
