/**
 * Runs before anything asks for a position: the user has seen why, the system allows it, and location is on. What stands in
 * the way is explained here, so that nobody else has to.
 */
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { host } from '../../core/host';
import type { LocationDiagnostics, LocationPlugin } from '../../core/host-plugins';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { ensureDisclosureSeen, isPreflightGranted } from '../../ui/permissions/onboarding';
import { resetLocationPreflight } from '../../ui/permissions/permission-modal';
import {
  requestNativeLocationPermission,
  requestPermission,
  waitUntilVisible,
} from '../../ui/permissions/permission-requests';
import { hasLocation, isNativeApp } from '../../ui/permissions/permission-states';
import { showToast } from '../../ui/toasts';
import { externalSource } from './external-source';
import { classifyLocationError, type LocationProblemReason } from './fixes';
import { showLocationProblem } from './location-problem';
import { forgetDiagnostics, qLocationDiagnostics } from './plugin-diagnostics';

/**
 * `reason` comes only with `ok: false`. A bare `{ ok: true }` means that nothing was asked: the
 * latch or a connected receiver answered. `diag` is set only on the plugin's path.
 */
export type PreflightResult = {
  ok: boolean;
  path?: 'web' | 'raw' | 'fused';
  granted?: boolean;
  reason?: 'insecure' | 'denied' | 'unsupported' | 'busy' | 'ask-failed' | 'disabled' | 'preflight-error';
  error?: string;
  diag?: LocationDiagnostics | null;
};

const longestLog = 12;

/**
 * `running` is the preflight that all callers share, `isGranted` the latch that lets later calls
 * skip it. A refusal is not kept, so the next call asks again.
 */
const state = moduleState(() => ({
  isGranted: false,
  running: undefined as Promise<PreflightResult> | undefined,
  wasPreciseAsked: false,
  log: [] as string[],
}));

/** How the last full preflight went, for the diagnostics report. */
export const permissionFlowLog = (): readonly string[] => state.log;

/**
 * Builds a new array each time, so a list that `permissionFlowLog` gave out earlier doesn't
 * change. With 12 steps kept, the 13th pushes out the first.
 */
function logPermissionStep(step: string): void {
  state.log = [...state.log, step].slice(-longestLog);
}

/**
 * The recheck on coming back stays away while this is true, since the preflight explains its own
 * outcome.
 */
export const isPreflightRunning = (): boolean => state.running !== undefined;

/** It never fails. Everybody who asks while it runs gets the same answer. A connected receiver needs no permission. */
export async function preflightLocation(): Promise<PreflightResult> {
  if (state.isGranted || externalSource().isActive()) return { ok: true };
  // Cleared once settled, whatever the answer; otherwise one refusal would be the answer to every
  // later call.
  state.running ??= runOnce().finally(() => {
    state.running = undefined;
  });
  return state.running;
}

/**
 * Turns whatever is thrown into the reason 'preflight-error', which is why `running` doesn't
 * reject. The disclosure comes first, so the system's question isn't put to a user who hasn't seen
 * why.
 */
async function runOnce(): Promise<PreflightResult> {
  try {
    await ensureDisclosureSeen();
    const result = await runLocationPreflight();
    if (isPreflightGranted(result)) state.isGranted = true;
    return result;
  } catch (error) {
    return { ok: false, reason: 'preflight-error', error: errorText(error) };
  }
}

/** The next start of a location feature asks the device again: permissions may have changed. */
export function resetPreflightLatch(): void {
  state.isGranted = false;
  state.wasPreciseAsked = false;
  forgetDiagnostics();
}

/**
 * Picks the way to ask: the plugin where there is one, a warning in a native app without it, else
 * the browser. The log starts anew here, so a call that the latch answers leaves the last full run
 * readable.
 */
export function runLocationPreflight(): Promise<PreflightResult> {
  state.log = [];
  const { location } = host();
  logPermissionStep(`plugin:${location ? 'present' : isNativeApp() ? 'MISSING' : 'web'}`);
  if (location) return askPlugin(location);
  return isNativeApp() ? warnOfMissingPlugin() : askBrowser();
}

/**
 * Answers `ok` although nothing was checked: the caller goes on to the position source, and only
 * the toast tells of the trouble.
 */
async function warnOfMissingPlugin(): Promise<PreflightResult> {
  const advice = translateText(
    'Location service could not start — check Settings ▸ Apps ▸ QUARLITH ▸ Permissions ▸ Location.',
  );
  showToast(advice, { type: 'warn', duration: 9000 });
  return { ok: true, path: 'fused' };
}

// The browser

async function askBrowser(): Promise<PreflightResult> {
  // Browsers give positions to secure pages only, so asking would fail without a question to the
  // user.
  if (!globalThis.isSecureContext) {
    const text = translateText('Location needs a secure (https) connection — GPS is unavailable on this page.');
    showToast(text, { type: 'error', duration: 9000 });
    return { ok: false, reason: 'insecure' };
  }
  // Without an answer the state counts as unknown, and the code below asks by requesting a
  // position.
  const permission = await navigator.permissions?.query({ name: 'geolocation' }).catch(() => null); // not every browser
  if (permission?.state === 'denied') {
    logPermissionStep('web:denied');
    return refuseInBrowser();
  }
  if (permission?.state !== 'granted') {
    logPermissionStep('ASKED BROWSER: getCurrentPosition');
    // Whichever comes first decides: the end of the request, or the user's consent seen as a
    // change of the permission. Without a permission object the second never settles, and the
    // request alone decides.
    const answer = await Promise.race([requestPermission('location'), untilGranted(permission)]);
    logPermissionStep(`browser result: ${answer}`);
    if (answer === 'denied') return refuseInBrowser();
    if (answer === 'unsupported') {
      const text = translateText('This device has no location service available.');
      showToast(text, { type: 'error', duration: 8000 });
      return { ok: false, reason: 'unsupported' };
    }
  }
  return { ok: true, path: 'web', granted: true };
}

/** The request itself waits for a position, which outdoors can take minutes. */
const untilGranted = (permission: PermissionStatus | null | undefined): Promise<'granted'> =>
  new Promise((resolve) => {
    // The first change uses up the listener. If it is a refusal, this promise stays open and the
    // request brings the answer.
    permission?.addEventListener('change', () => permission.state === 'granted' && resolve('granted'), { once: true });
  });

/** The sheet stays open while GPS goes off behind it. */
function refuseInBrowser(): PreflightResult {
  void showLocationProblem('web');
  return { ok: false, reason: 'denied' };
}

// The Android shell

async function askPlugin(location: LocationPlugin): Promise<PreflightResult> {
  let diag = await qLocationDiagnostics(true);
  logPermissionStep(
    diag ? `diag:fine=${diag.fine},coarse=${diag.coarse},services=${diag.servicesEnabled}` : 'diag:NO ANSWER',
  );
  if (!diag) return askWithoutDiagnostics(location);
  if (!hasLocation(diag)) {
    const refusal = await askForLocation();
    if (refusal) return { ok: false, reason: refusal, diag };
    // The diagnostics from before the request don't show the new permission, and the checks below
    // need it.
    diag = await qLocationDiagnostics(true);
  }
  if (diag?.coarse && !diag.fine) diag = await askForPreciseLocation();
  // If the device gives no diagnostics by now, this check is passed over and the start goes on.
  if (diag && !diag.servicesEnabled && !(await turnOnLocation(location))) {
    return { ok: false, reason: 'disabled', diag: await qLocationDiagnostics() };
  }
  logPermissionStep('done: path=raw');
  return { ok: true, path: 'raw', diag: await qLocationDiagnostics() };
}

/** Asks the system, and explains a refusal. True when the permission is there in the end. */
async function requestOrExplain(describe: (granted: boolean, isFinal: boolean) => string): Promise<boolean> {
  // Missing fields count as a refusal that isn't final, which leads to the 'denied-soft' sheet.
  const { granted = false, permanentlyDenied = false } = await requestNativeLocationPermission();
  await waitUntilVisible();
  logPermissionStep(describe(granted, permanentlyDenied));
  // The sheet is skipped when the permission was given. After a refusal the user can still grant
  // it from the sheet, and that counts as granted.
  return granted || (await showLocationProblem(permanentlyDenied ? 'denied' : 'denied-soft')) === 'granted';
}

async function askWithoutDiagnostics(location: LocationPlugin): Promise<PreflightResult> {
  logPermissionStep('fallback: no plugin diagnostics');
  // A refusal returns from inside the `try`, because its sheet has explained it. Only a request
  // that throws, or a plugin with neither method, gets to the toast below.
  if (location.requestLocationPermissionOs || location.requestLocationPermission) {
    logPermissionStep('ASKED OS: requestLocationPermissionOs (no-diag fallback)');
    try {
      const isGranted = await requestOrExplain((granted) => `os result (no-diag): granted=${granted}`);
      return isGranted ? { ok: true, path: 'raw', granted: true } : { ok: false, reason: 'denied' };
    } catch (error) {
      recordError(error, 'geo/requestLocationPermissionOs');
    }
  }
  const advice = translateText(
    'Enable Location in Android Settings ▸ Apps ▸ QUARLITH ▸ Permissions, then tap locate again.',
  );
  showToast(advice, { type: 'warn', duration: 12_000 });
  return { ok: false, reason: 'denied' };
}

/** Why there is no permission, or null when it was given. */
async function askForLocation(): Promise<'busy' | 'ask-failed' | 'denied' | null> {
  logPermissionStep('ASKED OS: requestLocationPermissionOs');
  try {
    const describe = (granted: boolean, isFinal: boolean) => `os result: granted=${granted} permanent=${isFinal}`;
    return (await requestOrExplain(describe)) ? null : 'denied';
  } catch (error) {
    recordError(error, 'geo/requestLocationPermissionOs');
    const kind = classifyPermissionAskError(error);
    // `Object` turns null and undefined into an empty object, so taking `code` from them doesn't
    // throw.
    const { code } = Object(error) as { code?: unknown };
    logPermissionStep(`os ask FAILED: code=${code ?? '(none)'} → ${kind}`);
    // When busy, another system dialog is open already, and a sheet would only add to it.
    if (kind !== 'busy') await showLocationProblem(kind);
    return kind;
  }
}

/**
 * Tells a request that never reached the user from a refusal. The code or the message can decide:
 * `{ code: 'BUSY' }` and the bare string 'already in progress' both give 'busy', an error with 'No
 * activity available' gives 'ask-failed'. What isn't recognised counts as 'denied'.
 */
export function classifyPermissionAskError(error: unknown): 'busy' | 'ask-failed' | 'denied' {
  const { code, message = String(error) } = Object(error) as { code?: unknown; message?: string };
  if (code === 'BUSY' || /already in progress/i.test(message)) return 'busy';
  const isUnasked =
    code === 'UNAVAILABLE' ||
    code === 'ASK_FAILED' ||
    /launcher unavailable|could not show permission dialog|no activity available/i.test(message) ||
    classifyLocationError(error) === 'plugin-missing';
  return isUnasked ? 'ask-failed' : 'denied';
}

/** Approximate positions need cell service. The system is asked once, the user told each time. */
async function askForPreciseLocation(): Promise<LocationDiagnostics | null> {
  if (!state.wasPreciseAsked) {
    // Set before the request, so that one that fails isn't repeated either. `resetPreflightLatch`
    // clears it.
    state.wasPreciseAsked = true;
    logPermissionStep('ASKED OS: precise-location upgrade (requestLocationPermissionOs)');
    await requestNativeLocationPermission().catch(() => {}); // the approximate position serves
    await waitUntilVisible();
  }
  const diag = await qLocationDiagnostics(true);
  // Without the precise location the diagnostics are still returned, and the preflight goes on
  // with the approximate one.
  if (diag?.fine) return diag;
  const advice = translateText(
    'Precise location is OFF — enable "Precise location" for QUARLITH in Android settings or GPS will not work without cell service.',
  );
  showToast(advice, { type: 'warn', duration: 9000 });
  return diag;
}

/** False when location stays off. */
async function turnOnLocation(location: LocationPlugin): Promise<boolean> {
  logPermissionStep('ASKED OS: enableLocationServices (settings)');
  let problem: LocationProblemReason = 'disabled';
  try {
    // A plugin without this method gives no answer, and the problem stays 'disabled'.
    const answer = await location.enableLocationServices?.();
    await waitUntilVisible();
    // Any method but the settings page that leaves location off is taken as the user's refusal.
    // The check below comes first, so this matters only if the services are still off.
    if (answer && answer.method !== 'settings') problem = 'enable-refused';
  } catch {
    // The sheet has the settings.
  }
  if ((await qLocationDiagnostics(true))?.servicesEnabled) return true;
  const outcome = await showLocationProblem(problem);
  await waitUntilVisible();
  // The sheet's 'enabled' is enough even when the diagnostics don't show it yet.
  return Boolean((await qLocationDiagnostics(true))?.servicesEnabled) || outcome === 'enabled';
}

// Connected on loading, so the latch can be cleared through `resetLocationPreflight` without
// importing this module.
resetLocationPreflight.connect(resetPreflightLatch);
