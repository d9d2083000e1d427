/** Small texts that plugins keep, and the files that the user lets them open and save. */
import { errorText } from '../../core/error-text';
import type { FlagStore } from '../engine/host-services';
import type { Operation, PluginArguments, PluginRuntime } from '../engine/runtime';
import { isPluginRelativePath } from '../package/manifest';
import { pluginArgString } from './arguments';

type Use = 'value' | 'file' | 'prompt';

/** How the keys of each use begin, and what stands behind the plugin's id. */
const places: Record<Use, [start: string, end: string]> = {
  value: ['quarlith.plugin.', '.'],
  file: ['quarlith.pluginfile.', '/'],
  prompt: ['quarlith.pluginprompt.', '.'],
};

/**
 * In characters, for all plugins together. They share the browser's storage with the app, and without room there the
 * deletion of a map item can't be stored.
 */
const room = 2_000_000;

// Ids hold dots: so names hold none, or `acme.x` would read what `acme.x.tools` has stored.
const encodeName = (use: Use, name: string): string =>
  use === 'file' ? name : name.replaceAll('%', '%25').replaceAll('.', '%2E');
const decodeName = (name: string): string => name.replaceAll('%2E', '.').replaceAll('%25', '%');

const prefixOf = ({ manifest }: PluginRuntime, use: Use): string => places[use].join(manifest.id);
const keyOf = (plugin: PluginRuntime, use: Use, name: string): string => prefixOf(plugin, use) + encodeName(use, name);

/** Null when there is none. */
export const readStored = (plugin: PluginRuntime, use: Use, name: string): string | null =>
  plugin.host.storage?.getItem(keyOf(plugin, use, name)) ?? null;

function sizeOf(store: FlagStore, key: string): number {
  const text = store.getItem(key);
  return text === null ? 0 : key.length + text.length;
}

/** Of all plugins. */
const listKeys = (store: FlagStore): string[] => Object.values(places).flatMap(([start]) => store.keys(start));

/** The id of the plugin that has stored it. */
function ownerOf(key: string): string {
  const [start, end] = Object.values(places).find(([prefix]) => key.startsWith(prefix)) ?? ['', ''];
  const rest = key.slice(start.length);
  return rest.slice(0, end === '/' ? rest.indexOf(end) : rest.lastIndexOf(end));
}

function write(store: FlagStore, key: string, text: string): void {
  const used = listKeys(store).reduce((total, other) => total + sizeOf(store, other), 0);
  const added = key.length + text.length - sizeOf(store, key);
  if (added > 0 && used + added > room) {
    throw new DOMException('The storage for plugins is full.', 'QuotaExceededError');
  }
  store.setItem(key, text);
}

/**
 * Fails when the storage is full. What deleted plugins have left stays for when the user installs them again, and goes
 * when others need the room.
 */
export function writeStored(plugin: PluginRuntime, use: Use, name: string, text: string): void {
  const { storage, isInstalled } = plugin.host;
  if (!storage) return;
  const key = keyOf(plugin, use, name);
  try {
    write(storage, key, text);
  } catch (error) {
    const left = listKeys(storage).filter((other) => isInstalled?.(ownerOf(other)) === false);
    if (left.length === 0) throw error;
    for (const other of left) storage.removeItem(other);
    write(storage, key, text);
  }
}

/** Tells whether it was stored. */
export function keepStored(plugin: PluginRuntime, use: Use, name: string, text: string): boolean {
  try {
    writeStored(plugin, use, name, text);
    return plugin.host.storage !== undefined;
  } catch (error) {
    plugin.addLog('warn', errorText(error));
    return false;
  }
}

function listStored(plugin: PluginRuntime, use: Use): string[] {
  const prefix = prefixOf(plugin, use);
  const names = plugin.host.storage?.keys(prefix).map((key) => key.slice(prefix.length)) ?? [];
  return names.sort();
}

const key = (args: PluginArguments): string => pluginArgString(args, 'key');
const name = (args: PluginArguments): string => pluginArgString(args, 'name');

export const storageOperations: Record<string, Operation> = {
  'storage.get': (plugin, args) => readStored(plugin, 'value', key(args)),
  'storage.set': (plugin, args) => writeStored(plugin, 'value', key(args), pluginArgString(args, 'value', 'null')),
  'storage.remove': (plugin, args) => plugin.host.storage?.removeItem(keyOf(plugin, 'value', key(args))),
  'storage.keys': (plugin) =>
    listStored(plugin, 'value')
      .filter((stored) => !stored.includes('.')) // another plugin's
      .map(decodeName)
      .sort(),

  'files.read': (plugin, args) => (isPluginRelativePath(name(args)) ? readStored(plugin, 'file', name(args)) : null),
  'files.write'(plugin, args) {
    if (!isPluginRelativePath(name(args))) {
      plugin.deny(`files.write: ${name(args)} is not a name inside the plugin's data folder`);
    }
    return keepStored(plugin, 'file', name(args), pluginArgString(args, 'text'));
  },
  'files.list': (plugin) => listStored(plugin, 'file').filter((file) => !file.includes('/')),

  // A dialog that fails counts as one that the user has left.
  'files.open'(plugin, args) {
    plugin.require('files', 'files.open');
    const options = { title: pluginArgString(args, 'title', 'Open'), filter: pluginArgString(args, 'filter') };
    return plugin.answer(args, async (ended) => {
      const file = await plugin.host.openFile?.(options, ended).catch(() => null);
      return file ? { name: file.name, path: file.path ?? file.name, text: file.text ?? '' } : null;
    });
  },
  'files.save'(plugin, args) {
    plugin.require('files', 'files.save');
    const options = {
      title: pluginArgString(args, 'title', 'Save'),
      name: name(args),
      filter: pluginArgString(args, 'filter'),
      text: pluginArgString(args, 'text'),
    };
    return plugin.answer(args, async () => Boolean(await plugin.host.saveFile?.(options).catch(() => false)));
  },
};
