/** What plugins say to each other. */
import { errorText } from '../../core/error-text';
import type { PluginBus } from '../engine/broker';
import type { Kind } from '../engine/holdings';
import type { Operation, PluginRuntime } from '../engine/runtime';
import { argBool, argCallbackId, argList, pluginArgNumber, pluginArgString } from './arguments';

/**
 * Plugins publish on topics, subscribe to them and offer services to each other through the bus of
 * their runtime. Subscribing and providing need a bus. Without one, emitting and replying do
 * nothing, the list of services is empty and a call is settled as failed. Subscriptions live in
 * the plugin's holdings.
 */
function busOf({ bus }: PluginRuntime): PluginBus {
  if (!bus) throw new Error('there is no bus');
  return bus;
}

/** How each subscription ends. */
const topics: Kind<() => void> = { end: (off) => off() };

export const busOperations: Record<string, Operation> = {
  'bus.emit': (plugin, args) => plugin.bus?.emitTopic(plugin, pluginArgString(args, 'topic'), args.data ?? null),
  'bus.on'(plugin, args, length) {
    const bus = busOf(plugin);
    const handle = bus.on(plugin, pluginArgString(args, 'topic'), argCallbackId(args));
    // What is held is the function that undoes the subscription, so bus.off only takes it out and
    // calls it. The plugin gets the holding's number, not the bus's handle.
    return plugin.held.add(topics, () => bus.off(plugin, handle), length);
  },
  'bus.off': (plugin, args) => plugin.held.take(topics, pluginArgNumber(args, 'id', 0))?.(),
  'bus.provide'(plugin, args, length) {
    const [name, fn] = [pluginArgString(args, 'name'), argCallbackId(args)];
    try {
      plugin.held.count(0, name, length); // for as long as the plugin runs
      busOf(plugin).provide(plugin, name, fn);
      return true;
    } catch (error) {
      // With a bus, the failure is logged, the unused function released and the answer false.
      if (!plugin.bus) throw error;
      plugin.addLog('error', errorText(error));
      plugin.release(fn);
      return false;
    }
  },
  'bus.call'(plugin, args) {
    const name = pluginArgString(args, 'name');
    const promise = pluginArgNumber(args, '$promise', 0);
    // Any falsy result, also from a missing bus, leads to the failure below.
    if (plugin.bus?.call(plugin, name, argList(args, 'args'), promise)) return;
    plugin.settleLater(promise, false, `No plugin provides the service "${name}"`);
  },
  'bus.reply': (plugin, args) =>
    plugin.bus?.reply(plugin, pluginArgNumber(args, 'req', 0), argBool(args, 'ok'), args.value ?? null),
  'bus.services': ({ bus }) => bus?.serviceNames() ?? [],
};
