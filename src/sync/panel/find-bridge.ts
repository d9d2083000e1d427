/** The buttons that look for a bridge and fill in its address. */
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { showToast, showToastWhile } from '../../ui/toasts';
import { discoverBridge } from '../links/bridge-search';
import { bridgePorts, canOpenLanConnections } from '../links/link-address';

/**
 * Module-wide, so a search begun for one field also blocks one for another until it ends.
 */
const state = moduleState(() => ({ isSearching: false }));

/** Without arguments it looks for a relay of the team. */
export async function discoverSyncBridge(fieldId = 'syncRelayUrl', port = bridgePorts.relay): Promise<void> {
  // Checked before the flag is touched, so a browser gets the reason and no search is marked as
  // running.
  if (!canOpenLanConnections()) {
    const reason = translateText(
      'Bridge search needs the desktop or Android app — a browser cannot open a local-network connection from the app’s secure web address.',
    );
    showToast(reason, { type: 'warn', duration: 9000 });
    return;
  }
  // Set before the first await, so two quick presses can't both pass; `finally` clears it after a
  // hit, a miss or an error.
  if (state.isSearching) return;
  state.isSearching = true;
  try {
    const looking = translateText('Looking for a bridge on this network…');
    // An empty result means that nothing was found and leads to the advice below; a rejection goes
    // to `catch` instead.
    const url = await showToastWhile(looking, () => discoverBridge({ port }));
    if (url) fillIn(fieldId, url);
    else {
      const advice = translateText(
        'No bridge found — check you are on the Pi’s network, or enter the address manually',
      );
      showToast(advice, { type: 'warn', duration: 8000 });
    }
  } catch (error) {
    showToast(translateText('Search failed: {error}', { error: translateText(errorText(error)) }), { type: 'error' });
  } finally {
    state.isSearching = false;
  }
}

function fillIn(fieldId: string, url: string): void {
  const field = document.getElementById(fieldId) as HTMLInputElement;
  field.value = url;
  // A value set by script fires no input event. Without this one, `addressField` wouldn't remember
  // the address, and a later redraw could bring back the old one.
  field.dispatchEvent(new Event('input', { bubbles: true }));
  showToast(translateText('Found a bridge at {url}', { url }));
}
