/** The keys of the desktop workspace, besides those of the whole page. */
import { isOnline } from '../../core/network';
import { leaveDrawingTool } from '../../objects/drawing/tool-control';
import { runPageAction } from '../../ui/page-actions';
import { isForPage, shortcutKey } from '../../ui/page-keys';
import { isDesktopLayout } from '../../ui/sheets';
import { pickEntries } from '../menu-entries';
import { railOrder, toggleRailEntry } from './rail';
import { runToolbarItem } from './run-toolbar-item';
import { focusSearch } from './search-box';
import { flattenToolbarItems } from './toolbar-items';

/** With Ctrl or Cmd */
const commands = new Map<string, () => unknown>([
  ['f', focusSearch],
  ['s', () => runPageAction('__dskSaveMap')],
]);

/**
 * Looked up after the toolbar items, so a toolbar item with the same key wins over an entry here.
 */
const singleKeys = new Map<string, () => unknown>([
  ['g', () => runPageAction('toggleGPS')],
  ['1', leaveDrawingTool],
]);

function findSingleKey(key: string): (() => unknown) | undefined {
  const item = flattenToolbarItems().find((entry) => entry.key === key);
  // Returning here leaves the key unhandled, and it doesn't fall through to singleKeys.
  if (item?.only === 'online' && !isOnline()) return undefined; // its button is hidden
  return item ? () => runToolbarItem(item) : singleKeys.get(key);
}

function findRailKey(key: string): (() => unknown) | undefined {
  // The entry's key is text such as "Ctrl B", which becomes "ctrl b" and matches a pressed "b".
  // The handler treats Cmd like Ctrl, so Cmd+B finds the same entry.
  const item = pickEntries(railOrder).find((entry) => entry.key?.toLowerCase() === `ctrl ${key}`);
  return item && (() => toggleRailEntry(item));
}

export function desktopKeyHandler(event: KeyboardEvent): void {
  if (!isDesktopLayout() || event.altKey || !isForPage(event)) return;

  const key = shortcutKey(event).toLowerCase();
  const hasCommand = event.ctrlKey || event.metaKey;
  // Ctrl or Cmd together with Shift is left to the browser. Shift alone goes on to the single
  // keys.
  if (hasCommand && event.shiftKey) return;
  const run = hasCommand ? (commands.get(key) ?? findRailKey(key)) : findSingleKey(key);
  if (!run) return;
  // Comes before the check for repeats, so that holding Ctrl+S doesn't bring up the browser's own
  // save dialog either.
  event.preventDefault();
  if (!event.repeat) void run(); // a key held down would take the tool up and down
}
