/**
 * Turns the device's positions into the user's own while GPS is on, and gives positions to others who need some. A start
 * takes several steps that wait for the user or the device; `turnGpsOff` and a newer start end it at any of them.
 */
import { host } from '../../core/host';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { hasLocation } from '../../ui/permissions/permission-states';
import { showToast } from '../../ui/toasts';
import { externalSource } from './external-source';
import { seedFirstFix } from './first-fix';
import { clockLead, fixAge } from './fix-age';
import {
  classifyLocationError,
  describeLocationError,
  fixRejectionReason,
  type LocationProblemReason,
  locationError,
  type OnError,
  type OnFix,
  type PositionFix,
} from './fixes';
import {
  gps,
  gpsChangeListeners,
  gpsOffListeners,
  type LocationWatchHandle,
  shownFixAgeMs,
  staleAge,
} from './gps-state';
import { ipPositionOnce } from './ip-position';
import { showLocationProblem } from './location-problem';
import { warnOfOldPosition } from './old-position';
import { checkFix, receiveFix } from './own-position';
import { qLocationDiagnostics } from './plugin-diagnostics';
import { readSource, watchSource } from './position-source';
import { preflightLocation } from './preflight';

// Watching, for anybody

type Watch = { onFix: OnFix; onError: OnError; options: PositionOptions; end: AbortController };

/** One start of the watch that GPS uses. */
type Start = { at: number; signal: AbortSignal; end(): void; hasSeed: boolean };

const state = moduleState(() => ({
  /** They move along when a receiver comes or goes. */
  watches: new Set<Watch>(),
  start: null as Start | null,
  watchdog: undefined as ReturnType<typeof setTimeout> | undefined,
}));

/** The positions of the source that serves now, unfiltered. It moves to a receiver that is connected later, and back. */
export async function watchPositionAnySource(
  onFix: OnFix,
  onError: OnError,
  options: PositionOptions = {},
): Promise<LocationWatchHandle> {
  await requirePreflight();
  const watch: Watch = { onFix, onError, options, end: new AbortController() };
  const stop = (): void => {
    state.watches.delete(watch);
    watch.end.abort();
  };
  state.watches.add(watch);
  try {
    await watchSource(onFix, onError, options, watch.end.signal);
  } catch (error) {
    stop();
    throw error;
  }
  return { stop };
}

/** What the preflight has explained to the user needs no second explanation. */
async function requirePreflight(): Promise<void> {
  const { ok, reason = '' } = await preflightLocation();
  if (ok || reason === 'busy' || reason === 'preflight-error') return;
  throw locationError(`Location unavailable: ${reason}`, 'LOCATION_EXPLAINED');
}

async function moveToNewSource(watch: Watch): Promise<void> {
  watch.end.abort();
  const end = new AbortController();
  watch.end = end;
  try {
    await requirePreflight();
    if (!end.signal.aborted) await watchSource(watch.onFix, watch.onError, watch.options, end.signal);
  } catch (error) {
    if (!end.signal.aborted) watch.onError(error);
  }
}

// One position, for anybody

export async function readPositionOnce(options: PositionOptions = {}): Promise<PositionFix> {
  await requirePreflight();
  return readSource(options);
}

/** The position on the map while it is fresh, else a new one, which isn't shown. */
export async function getCurrentFix({ maximumAge = 120_000, timeout = 60_000 } = {}): Promise<PositionFix> {
  const { ownPosition, accuracy } = gps;
  const age = shownFixAgeMs();
  if (ownPosition && age !== null && age <= staleAge) {
    const coords = { latitude: ownPosition._lat, longitude: ownPosition._lng, accuracy };
    return { coords, timestamp: Date.now() - clockLead() - age };
  }
  const fix = await readPositionOnce({ enableHighAccuracy: true, maximumAge, timeout });
  if (checkFix(fix, 'one-shot')) return fix;
  throw locationError(`Location read returned an unusable position (${fixRejectionReason(fix)})`, 2);
}

/** Says so when a thing, such as a "Marker", was placed at an old position. */
export function warnIfStalePosition(fix: PositionFix, what: string): void {
  const age = fixAge(fix);
  if (age > staleAge) warnOfOldPosition(age, what);
}

// The watch that GPS uses

/** Milliseconds after which a start that still waits may be repeated. */
const startPatience = 45_000;

/** Does nothing while a watch runs. */
export async function startLocationWatch(): Promise<void> {
  const isStuck = gps.locationWatch === 'pending' && performance.now() - (state.start?.at ?? 0) > startPatience;
  if (gps.locationWatch && !isStuck) return;
  const start = beginStart();
  await seedFirstFix((fix) => {
    if (!start.signal.aborted && receiveFix(fix, 'seed')) start.hasSeed = true;
  });
  if (start.signal.aborted) return;
  const { ok, reason } = await preflightLocation();
  if (start.signal.aborted) return;
  if (!ok) return giveUp(start, reason === 'busy');
  startWatchdog(start);
  const problem = (await follow(start)) && (await follow(start)); // a device can need a second try
  if (!problem || problem === 'timeout' || start.signal.aborted) return; // the watchdog tries again
  turnGpsOff();
  void showLocationProblem(problem === 'unknown' ? 'unavailable' : problem);
}

function beginStart(): Start {
  endStart();
  const controller = new AbortController();
  const start = {
    at: performance.now(),
    signal: controller.signal,
    end: () => controller.abort(),
    hasSeed: false,
  };
  state.start = start;
  setLocationWatch('pending');
  return start;
}

function endStart(): void {
  clearTimeout(state.watchdog);
  state.start?.end();
  state.start = null;
}

function setLocationWatch(watch: typeof gps.locationWatch): void {
  gps.locationWatch = watch;
  gpsChangeListeners.tell();
}

/** Without permission. What the device remembered stays on the map. */
async function giveUp(start: Start, isBusy: boolean): Promise<void> {
  const isComputer = host().kind === 'desktop';
  if (isComputer) await ipPositionOnce(); // it is on its way to the map
  if (start.signal.aborted) return;
  if (isBusy || start.hasSeed) {
    endStart();
    setLocationWatch(null);
    return;
  }
  turnGpsOff();
  if (!isComputer) return;
  const advice = translateText(
    'No GPS receiver connected. Plug in a USB GPS receiver and choose Settings ▸ GPS receiver ▸ Connect. It works offline. Online, you get a city-level estimate instead.',
  );
  showToast(advice, { type: 'warn', duration: 10_000 });
}

/** Why the source doesn't answer, or null when it does. */
async function follow(start: Start): Promise<LocationProblemReason | null> {
  const onFix = (fix: PositionFix): void => {
    if (receiveFix(fix, 'watch')) clearTimeout(state.watchdog);
  };
  const onError = (error: unknown): void => {
    const reason = classifyLocationError(error);
    if (!['denied', 'disabled', 'enable-refused'].includes(reason)) return; // the source goes on trying
    turnGpsOff();
    void showLocationProblem(reason);
  };
  const options = { enableHighAccuracy: true, maximumAge: 60_000, timeout: 120_000 };
  try {
    await watchSource(onFix, onError, options, start.signal);
    if (!start.signal.aborted) setLocationWatch({ stop: start.end });
    return null;
  } catch (error) {
    gps.lastError = describeLocationError(error);
    return classifyLocationError(error);
  }
}

const firstCheck = 20_000;
const secondCheck = 25_000;

/** Looks after a start that brings no live position. */
function startWatchdog(start: Start): void {
  state.watchdog = setTimeout(() => {
    if (gps.locationWatch === 'pending') void follow(start);
    state.watchdog = setTimeout(() => void explainSilence(start), secondCheck);
  }, firstCheck);
}

/** Only the Android shell can say what is wrong; elsewhere the watch goes on waiting. */
async function explainSilence(start: Start): Promise<void> {
  if (gps.gpsMode === 'off' || externalSource().isActive()) return;
  const diagnostics = await qLocationDiagnostics(true);
  if (!diagnostics || start.signal.aborted) return;
  if (!diagnostics.servicesEnabled) void showLocationProblem('disabled');
  else if (!hasLocation(diagnostics)) void showLocationProblem('denied');
}

export function turnGpsOff(isChoice = false): void {
  endStart();
  const wasOn = gps.gpsMode !== 'off';
  Object.assign(gps, { gpsMode: 'off', locationWatch: null, ownPosition: null, accuracy: null, estimate: null });
  gpsOffListeners.tell(isChoice, wasOn);
  Object.assign(gps, { isFollowing: false, isHeadingUp: false, isHardLocked: false });
  gpsChangeListeners.tell();
}

/** After a receiver was connected or is gone. With GPS off, only a receiver's positions are shown. */
export async function restartLocationWatch(): Promise<void> {
  for (const watch of state.watches) void moveToNewSource(watch);
  if (gps.gpsMode === 'off' && !externalSource().isActive()) return turnGpsOff();
  endStart();
  gps.locationWatch = null;
  await startLocationWatch();
}
