/** What follows when start-up has ended, well or not: sign-in, the first run, and what the app was opened for. */
import { attempt } from '../../core/error-log';
import { host } from '../../core/host';
import { settings } from '../../core/settings/settings';
import { pageAction } from '../../ui/page-actions';
import { applyFirstRunDefaults, requestLaunchPermissions } from '../../ui/permissions/onboarding';

/** Missing where there is no account service. */
const showAuthGate = pageAction('showAuthGate');

export async function welcome(): Promise<void> {
  runShortcut();
  await showAuthGate();
  const isFirstRun = globalThis._QB_FIRST_RUN;
  if (isFirstRun) void applyFirstRunDefaults();
  if (isFirstRun && host().kind === 'android') {
    await requestLaunchPermissions().catch((error) => console.warn('[first run] permission request failed', error));
  } else if (!settings.mapCenter) {
    setTimeout(() => void attempt('find-your-map', askFindYourMap), 900);
  }
}

async function askFindYourMap(): Promise<void> {
  (await import('../../location/follow/find-your-map')).showFindYourMapPrompt();
}

const startAdd = pageAction<[kind: string]>('startAdd');

/** The installed app's shortcut "Add Marker", which counts once and not at every reload. */
function runShortcut(): void {
  const address = new URL(location.href);
  if (address.searchParams.get('action') !== 'marker') return;
  address.searchParams.delete('action');
  history.replaceState(history.state, '', address);
  void startAdd('marker');
}
