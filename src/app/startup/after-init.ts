/** What follows when start-up has ended, well or not. */
import { host } from '../../core/host';
import { settings } from '../../core/settings/settings';
import { initBaseLayerStack } from '../../map/picker/base-layer-stack';
import { renderOverlayCatalog, renderStyleTweakList } from '../../map/picker/stack-hooks';
import { findPageAction } from '../../ui/page-actions';
import { applyFirstRunDefaults, requestLaunchPermissions } from '../../ui/permissions/onboarding';
import {
  askFindYourMap,
  initShortcutKeys,
  initSwipeToClose,
  isSignedIn,
  showAuthGate,
  startFriendsPolling,
  startWeatherBox,
} from '../start-hooks';

/**
 * The tag is only the label of the warning when that step throws. The steps run in this order, and
 * none waits for another's asynchronous work.
 */
const steps: [tag: string, run: () => void][] = [
  ['[enhance shortcuts]', initShortcutKeys],
  ['[enhance basemap]', initBaseLayerStack],
  ['[overlay catalog]', renderOverlayCatalog],
  ['[style tweaks]', renderStyleTweakList],
  ['[weather]', startWeatherBox],
  ['[enhance swipe]', initSwipeToClose],
];

/**
 * The gate comes first because whether somebody is signed in is asked only after it has ended. If
 * it fails, the rest of the welcome still follows.
 */
async function welcome(): Promise<void> {
  await showAuthGate().catch((error) => console.warn('[auth gate]', error));
  if (isSignedIn()) startFriendsPolling();
  const isFirstRun = globalThis._QB_FIRST_RUN;
  if (isFirstRun) applyFirstRunDefaults();
  // A first run on Android asks for permissions and doesn't go on to the question about the map.
  // Everywhere else that question comes after 900 ms, unless a map centre is stored.
  if (isFirstRun && host().kind === 'android') {
    await requestLaunchPermissions().catch((error) => console.warn('[first run] permission request failed', error));
  } else if (!settings.mapCenter) {
    setTimeout(askFindYourMap, 900);
  }
}

export function enhanceAfterInit(): void {
  for (const [tag, run] of steps) {
    try {
      run();
    } catch (error) {
      console.warn(tag, error);
    }
  }
  // Not awaited, so the shortcut below doesn't wait for the sign-in gate or the permissions.
  void welcome();
  runShortcut();
}

/** The installed app's shortcut "Add Marker", which counts once and not at every reload. */
function runShortcut(): void {
  const address = new URL(location.href);
  if (address.searchParams.get('action') !== 'marker') return;
  // Only this parameter is removed, before the action runs. replaceState keeps the other
  // parameters and the history state, and adds no entry to go back to.
  address.searchParams.delete('action');
  history.replaceState(history.state, '', address);
  findPageAction('startAdd')?.('marker');
}
