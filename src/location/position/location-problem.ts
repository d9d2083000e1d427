/** The sheet that says why there is no position, and helps where the device lets the app help. */
import { host } from '../../core/host';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { type Choice, showChooser } from '../../ui/dialogs';
import {
  openAppSettings,
  requestNativeLocationPermission,
  waitUntilVisible,
} from '../../ui/permissions/permission-requests';
import { hasLocation } from '../../ui/permissions/permission-states';
import { showToast } from '../../ui/toasts';
import type { LocationProblemReason } from './fixes';
import { qLocationDiagnostics } from './plugin-diagnostics';

/** What the user chose, and for the first two whether it worked: then it is "granted" or "enabled". */
export type ProblemOutcome = 'grant' | 'granted' | 'enable' | 'enabled' | 'app' | null;

const state = moduleState(() => ({ isOpen: false }));

/** English on every device: support knows them by these words. */
const problems: Partial<Record<LocationProblemReason, [title: string, subtitle: string]>> = {
  disabled: ['Location is turned off', 'Turn on location (GPS) for this device, then tap the locate button again.'],
  denied: [
    'Location permission needed',
    'QUARLITH needs location permission to show where you are. Grant it in app settings, then tap the locate button again.',
  ],
  'denied-soft': ['Location permission needed', 'QUARLITH needs location permission to show where you are on the map.'],
  'enable-refused': ['Location still off', 'GPS can’t start until device location is on.'],
  gms: [
    'Location service problem',
    'Google Play Services couldn’t provide a position. QUARLITH will use the GPS chip directly — check that location is on.',
  ],
  unavailable: [
    'No satellite fix yet',
    'Move outdoors or into open sky. If location is already on, wait for the GPS chip to lock.',
  ],
  timeout: [
    'Waiting for GPS fix…',
    'No satellite fix yet — move outdoors. A first fix with no data connection can take a few minutes.',
  ],
  'plugin-missing': [
    'Location service not available',
    'The location component failed to start. Reinstall the app, or check location settings.',
  ],
  'ask-failed': [
    'Couldn’t show the permission prompt',
    'QUARLITH could not open Android’s location permission dialog. Grant Location in app settings instead — or restart the app and try again.',
  ],
  web: [
    'Location blocked',
    'Your browser blocked location for this site. Allow it in the padlock/site-settings menu, then tap the locate button again.',
  ],
};

/** One sheet at a time: further calls do nothing. */
export async function showLocationProblem(reason: LocationProblemReason): Promise<ProblemOutcome> {
  if (state.isOpen || reason === 'explained') return null;
  state.isOpen = true;
  try {
    const known = await examineProblem(reason);
    const [title, subtitle] = problems[known.reason] ?? ['Location unavailable', 'GPS could not start.'];
    const choice = await showChooser({ title, subtitle, options: listChoices(known) });
    return await follow(choice);
  } finally {
    state.isOpen = false;
  }
}

type KnownProblem = { reason: LocationProblemReason; isWaiting: boolean };

/** The device knows better than the error why no position comes. */
async function examineProblem(reason: LocationProblemReason): Promise<KnownProblem> {
  if (!host().location) {
    const isBlocked = ['denied', 'denied-soft', 'disabled', 'enable-refused'].includes(reason);
    return { reason: isBlocked ? 'web' : reason, isWaiting: false };
  }
  const diagnostics = ['unavailable', 'timeout', 'unknown'].includes(reason) && (await qLocationDiagnostics(true));
  if (!diagnostics) return { reason, isWaiting: false };
  if (!diagnostics.servicesEnabled) return { reason: 'disabled', isWaiting: false };
  if (!hasLocation(diagnostics)) return { reason: 'denied', isWaiting: false };
  return { reason: 'timeout', isWaiting: true };
}

function listChoices({ reason, isWaiting }: KnownProblem): Choice<ProblemOutcome>[] {
  const choices: Choice<ProblemOutcome>[] = [];
  if (host().location && !isWaiting) {
    if (reason === 'denied-soft') choices.push({ label: translateText('Allow'), icon: 'br_locate', value: 'grant' });
    if (['disabled', 'enable-refused', 'gms', 'unavailable'].includes(reason)) {
      choices.push({ label: translateText('Turn on location'), icon: 'br_locate', value: 'enable' });
    }
    choices.push({ label: translateText('App permissions'), icon: 'settings', value: 'app' });
  }
  if (isWaiting) choices.push({ label: translateText('Keep waiting'), icon: 'br_locate', value: null });
  return [...choices, { label: translateText('Close'), icon: 'close', value: null }];
}

async function follow(choice: ProblemOutcome): Promise<ProblemOutcome> {
  if (choice === 'grant') return (await askAgain().catch(() => false)) ? 'granted' : 'grant';
  if (choice === 'enable') return (await enableLocation().catch(() => false)) ? 'enabled' : 'enable';
  if (choice === 'app') {
    await openAppSettings().catch(() => {
      const advice = translateText(
        'Could not open app settings — open Android Settings ▸ Apps ▸ QUARLITH ▸ Permissions.',
      );
      showToast(advice, { type: 'error', duration: 6000 });
    });
  }
  return choice;
}

async function askAgain(): Promise<boolean> {
  const { granted = false, permanentlyDenied } = await requestNativeLocationPermission();
  await waitUntilVisible();
  await qLocationDiagnostics(true);
  if (!granted && permanentlyDenied) await openAppSettings();
  return granted;
}

async function enableLocation(): Promise<boolean> {
  const answer = await host().location?.enableLocationServices?.();
  await waitUntilVisible();
  await qLocationDiagnostics(true);
  return answer?.enabled === true;
}
