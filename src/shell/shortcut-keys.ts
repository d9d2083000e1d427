/** The keys that find things: the command palette, the search, the help and the layers. */
import { findPageAction, runPageAction } from '../ui/page-actions';
import { isForPage, shortcutKey } from '../ui/page-keys';
import { isDesktopLayout, isPanelOpen } from '../ui/sheets';
import { focusSearch } from './desktop/search-box';

const singleKeys = new Map([
  ['/', 'toggleSearch'],
  ['?', 'openHelp'],
  ['l', 'openLayersPanel'],
]);

function findAction(event: KeyboardEvent): string | undefined {
  if (!event.ctrlKey && !event.metaKey) return isForPage(event) ? singleKeys.get(shortcutKey(event)) : undefined;
  if (shortcutKey(event).toLowerCase() !== 'k') return undefined;
  return isPanelOpen('cmdk') ? 'closeCommandPalette' : 'openCommandPalette';
}

/** They count from the start: the first press loads what it needs. */
export function initShortcutKeys(): void {
  document.addEventListener('keydown', (event) => {
    const action = findAction(event);
    if (!action || !findPageAction(action)) return;
    event.preventDefault();
    if (event.repeat) return;
    // The workspace has the field on the page: what is typed next goes into it, also while the search still loads.
    if (action === 'toggleSearch' && isDesktopLayout() && focusSearch()) return;
    void runPageAction(action);
  });
}
