/** What plugins show: buttons and panes, entries in the menu of a point, messages and questions. */
import { errorText } from '../../core/error-text';
import { parseUrl } from '../../core/older-browsers';
import type { Kind } from '../engine/holdings';
import type { LatLon, PluginButton, PluginPane } from '../engine/host-services';
import type { Operation, PluginArguments, PluginRuntime } from '../engine/runtime';
import { pluginHostAllowed } from '../package/manifest';
import { argBool, argCallbackId, argRecord, pluginArgNumber, pluginArgString, wireCallbacks } from './arguments';
import { keepStored, readStored } from './storage';

/**
 * What plugins show goes through functions of the host, which an app may lack: buttons, panes and
 * videos then fail, while messages do nothing and questions count as left. Buttons, panes and menu
 * entries are kept among the plugin's holdings, and later operations find them by the number they
 * got there. Clicks and choices come back to the plugin through dispatch, and answers to questions
 * through the runtime's answer.
 */
const buttons: Kind<PluginButton> = { end: (button) => button.remove() };
const panes: Kind<PluginPane> = { end: (pane) => pane.destroy() };

type MenuEntry = { label: string; icon: string; fn: number };
/**
 * An entry has nothing to take down, because the menu is listed from the holdings.
 */
const menus: Kind<MenuEntry> = { end: () => {} };

/** What the plugin offers for a point of the map. */
export const listMenuEntries = (
  plugin: PluginRuntime,
): { label: string; icon: string; select(point: LatLon): void }[] =>
  plugin.held.list(menus).map(([id, { label, icon, fn }]) => ({
    label,
    icon,
    select(point) {
      // A menu listed earlier can outlive its entry. Choosing that entry then does nothing, as
      // ui.menu.off has released its function.
      if (plugin.held.get(menus, id)) plugin.dispatch(fn, [point], 'menu onSelect');
    },
  }));

const rowKinds = new Set('heading hint separator label text number select check button list progress image'.split(' '));
const buttonProperties = new Set(['enabled', 'label', 'tooltip', 'checked'] as const);
/**
 * Derived from the set, so a property added there is known to the type as well.
 */
type ButtonProperty = typeof buttonProperties extends Set<infer Name> ? Name : never;

/**
 * Undefined for an unknown or missing number. Adding a row then fails; the other pane operations
 * do nothing.
 */
const paneOf = (plugin: PluginRuntime, args: PluginArguments): PluginPane | undefined =>
  plugin.held.get(panes, pluginArgNumber(args, 'pane', 0));

/** The question's title and its text. */
const readQuestion = ({ manifest }: PluginRuntime, args: PluginArguments): [title: string, text: string] => [
  pluginArgString(args, 'title') || manifest.name,
  pluginArgString(args, 'text'),
];

/** Undefined when the address isn't whole, or of another kind. */
function readAddress(args: PluginArguments, protocols: readonly string[]): URL | undefined {
  const address = parseUrl(pluginArgString(args, 'url'));
  return address && protocols.includes(address.protocol) ? address : undefined;
}

/** A plugin goes on when the app doesn't show what it says. */
function tell(plugin: PluginRuntime, show: () => void): void {
  try {
    show();
  } catch (error) {
    plugin.addLog('warn', errorText(error));
  }
}

export const interfaceOperations: Record<string, Operation> = {
  'ui.button'(plugin, args, length) {
    const { manifest, host } = plugin;
    if (!host.addButton) throw new Error('this app has no place for plugin buttons');
    const label = pluginArgString(args, 'label') || manifest.name;
    const fn = argCallbackId(args);
    const button = host.addButton({
      plugin: manifest,
      label,
      icon: pluginArgString(args, 'icon'),
      tooltip: pluginArgString(args, 'tooltip') || label,
      onClick: () => plugin.dispatch(fn, [], 'button onClick'),
    });
    return plugin.held.add(buttons, button, length);
  },
  'button.set'(plugin, args) {
    const id = pluginArgNumber(args, 'id', 0);
    const property = pluginArgString(args, 'prop');
    // Removal isn't a property, so it is handled first. The button leaves the holdings, and a
    // second removal or a later change finds nothing and has no effect. Names outside the set are
    // ignored.
    if (property === 'remove') plugin.held.take(buttons, id)?.remove();
    else if (buttonProperties.has(property as ButtonProperty)) {
      plugin.held.get(buttons, id)?.set(property as ButtonProperty, args.value);
    }
  },

  'ui.pane'(plugin, args, length) {
    const { manifest, host } = plugin;
    if (!host.createPane) throw new Error('this app has no place for plugin panes');
    const title = pluginArgString(args, 'title') || manifest.name;
    const pane = host.createPane({ plugin: manifest, title, icon: pluginArgString(args, 'icon', 'extension') });
    // Checked before holding, so that no number is given out for a pane that doesn't exist.
    if (!pane) throw new Error('no pane is free');
    return plugin.held.add(panes, pane, length);
  },
  'pane.add'(plugin, args, length) {
    const pane = paneOf(plugin, args);
    if (!pane) throw new Error('that pane has gone');
    const kind = pluginArgString(args, 'kind');
    if (!rowKinds.has(kind)) throw new Error(`unknown pane row ${kind}`);
    const row = pluginArgString(args, 'id');
    // Counted under the pane's number, and before the row is added, so a refusal leaves the pane
    // as it was. A fresh object equals only itself: three rows without an id are three keys, while
    // a repeated id is the same key again.
    plugin.held.count(pluginArgNumber(args, 'pane', 0), row || {}, length); // those without an id stay beside each other
    // Options that name a function of the plugin become real functions here. With the kind
    // "button", an option onClick holding $fn 7 dispatches function 7 under the label "button
    // onClick".
    pane.add(kind, row, wireCallbacks(plugin, argRecord(args, 'options'), kind));
  },
  'pane.set'(plugin, args, length) {
    const pane = paneOf(plugin, args);
    if (!pane) return;
    const row = pluginArgString(args, 'id');
    // The prefix keeps a row's value apart from the row itself: row "a" is counted as "a" when
    // added and as "value of a" when set. Setting it again uses the same key.
    plugin.held.count(pluginArgNumber(args, 'pane', 0), `value of ${row}`, length);
    pane.set(row, args.value ?? null);
  },
  'pane.get': (plugin, args) => paneOf(plugin, args)?.get(pluginArgString(args, 'id')),
  'pane.flag'(plugin, args) {
    // Every flag but "enabled" is taken as "visible", and a missing "on" as true.
    const flag = args.flag === 'enabled' ? 'enabled' : 'visible';
    paneOf(plugin, args)?.flag(pluginArgString(args, 'id'), flag, argBool(args, 'on', true));
  },
  'pane.title': (plugin, args) => paneOf(plugin, args)?.setTitle(pluginArgString(args, 'title')),
  'pane.clear'(plugin, args) {
    const pane = paneOf(plugin, args);
    if (!pane) return;
    // Forgets what pane.add and pane.set counted under this number. The pane itself stays held and
    // can be filled again.
    plugin.held.uncount(pluginArgNumber(args, 'pane', 0));
    pane.clear();
  },
  'pane.show': (plugin, args) => paneOf(plugin, args)?.show(),

  'ui.menu'(plugin, args, length) {
    const label = pluginArgString(args, 'label') || plugin.manifest.name;
    const entry = { label, icon: pluginArgString(args, 'icon'), fn: argCallbackId(args) };
    const id = plugin.held.add(menus, entry, length);
    // Told after the holdings have changed, here and in ui.menu.off, so that a list made in
    // response is up to date.
    plugin.onMenus();
    return id;
  },
  'ui.menu.off'(plugin, args) {
    const entry = plugin.held.take(menus, pluginArgNumber(args, 'id', 0));
    // An unknown number ends here: there is no function to release and no change to tell.
    if (!entry) return;
    plugin.release(entry.fn);
    plugin.onMenus();
  },

  'ui.openUrl'({ host }, args) {
    const address = readAddress(args, ['http:', 'https:']);
    if (!address) throw new Error('ui.openUrl opens http and https addresses only');
    return host.openUrl?.(address.href) ?? false;
  },
  'ui.playVideo'(plugin, args) {
    const address = readAddress(args, ['http:', 'https:', 'rtsp:']);
    if (!address) throw new Error('ui.playVideo plays http, https and rtsp streams only');
    // The kind of address comes first, then the permission, then the list of hosts, and only then
    // whether there is a player at all.
    plugin.require('network', 'ui.playVideo');
    if (!pluginHostAllowed(plugin.manifest, address.hostname)) {
      throw new Error(`ui.playVideo: ${address.hostname} is not in the plugin's "hosts" list`);
    }
    if (!plugin.host.playVideo) throw new Error('this app has no video player');
    // The player gets the parsed address, the same one whose host was checked, and not the
    // plugin's own text.
    return plugin.host.playVideo(address.href, pluginArgString(args, 'title'));
  },
  'ui.notify': (plugin, args) =>
    tell(plugin, () => plugin.host.notify?.(plugin.manifest, pluginArgString(args, 'text'))),
  'ui.alert': (plugin, args) => tell(plugin, () => plugin.host.alert?.(plugin.manifest, ...readQuestion(plugin, args))),

  // A dialog that fails counts as one that the user has left.
  'ui.confirm': (plugin, args) =>
    plugin.answer(args, async (ended) => {
      // Without a confirm function the whole chain is skipped, the catch included, and the answer
      // is undefined.
      const answer = await plugin.host
        .confirm?.(plugin.manifest, ...readQuestion(plugin, args), ended)
        .catch(() => false);
      // Anything but true counts as no, also a failed or missing dialog.
      return answer === true;
    }),
  'ui.prompt': (plugin, args) =>
    plugin.answer(args, async (ended) => {
      const question = readQuestion(plugin, args);
      // The plugin's own value goes first, then the answer last kept for this question, then
      // nothing. Title and text together are the key, so a question worded differently doesn't get
      // the old answer.
      const value = pluginArgString(args, 'value') || (readStored(plugin, 'prompt', question.join('\n')) ?? '');
      const answer = await plugin.host.prompt?.(plugin.manifest, ...question, value, ended).catch(() => null);
      // Null means the user left the dialog or it failed; an empty text is still an answer.
      if (typeof answer !== 'string') return null;
      // A blank answer is returned but not kept, so the earlier one is offered again next time.
      if (answer.trim()) keepStored(plugin, 'prompt', question.join('\n'), answer);
      return answer;
    }),
};
