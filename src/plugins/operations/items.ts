/** The user's map items, and where the device is. */
import { makeRandomId } from '../../core/random-id';
import type { MapObject } from '../../objects/store/map-object';
import type { Operation, PluginArguments, PluginRuntime } from '../engine/runtime';
import { fromPluginItem, toPluginItem } from '../item-mapping';
import { argCallbackId, argRecord, pluginArgNumber, pluginArgString } from './arguments';

const itemsOf = ({ host }: PluginRuntime): readonly MapObject[] => host.itemsList?.() ?? [];

function findItem(plugin: PluginRuntime, args: PluginArguments): MapObject | undefined {
  const id = pluginArgString(args, 'id');
  return itemsOf(plugin).find((item) => String(item.id) === id);
}

export const itemOperations: Record<string, Operation> = {
  'items.list'(plugin) {
    plugin.require('items', 'items.list');
    return itemsOf(plugin).map(toPluginItem);
  },
  'items.get'(plugin, args) {
    plugin.require('items', 'items.get');
    const item = findItem(plugin, args);
    return item && toPluginItem(item);
  },
  'items.add'(plugin, args) {
    plugin.require('items', 'items.add');
    const { itemApply } = plugin.host;
    if (!itemApply) throw new Error('this app cannot add map items');
    const item = fromPluginItem(argRecord(args, 'item'), null, makeRandomId(), Date.now());
    if (!itemApply(item)) throw new Error('the map refused the item');
    return item.id;
  },
  'items.update'(plugin, args) {
    plugin.require('items', 'items.update');
    const { itemApply } = plugin.host;
    const item = findItem(plugin, args);
    if (!item || !itemApply) throw new Error(`no map item ${pluginArgString(args, 'id')}`);
    const time = Math.max(Date.now(), (item.updatedAt || 0) + 1); // a change is always newer
    return itemApply(fromPluginItem(argRecord(args, 'patch'), item, item.id, time));
  },
  'items.remove'(plugin, args) {
    plugin.require('items', 'items.remove');
    return plugin.host.itemRemove?.(pluginArgString(args, 'id')) ?? false;
  },
  'items.on'(plugin, args) {
    plugin.require('items', 'items.on');
    return plugin.listen('items', argCallbackId(args));
  },
  'items.off': (plugin, args) => plugin.unlisten(pluginArgNumber(args, 'id', 0)),

  'location.current'(plugin) {
    plugin.require('location', 'location.current');
    return plugin.host.position?.() ?? null;
  },
  'location.watch'(plugin, args) {
    plugin.require('location', 'location.watch');
    return plugin.listen('position', argCallbackId(args));
  },
  'location.off': (plugin, args) => plugin.unlisten(pluginArgNumber(args, 'id', 0)),
};
