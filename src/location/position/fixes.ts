/**
 * What a position says, whether it may be used, which of two to show, and why locating failed. Nothing here has a state of
 * its own.
 */
import { normalizeDegrees } from '../../core/geo/great-circle';
import type { PositionFix } from '../../core/geo/position-fix';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { isRecord } from '../../core/is-record';

export type { PositionFix };

export type OnFix = (fix: PositionFix) => void;
export type OnError = (error: unknown) => void;

export type FixRejection = 'no-position' | 'no-coords' | 'not-a-number' | 'not-finite' | 'out-of-range' | 'null-island';

const isFiniteNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

/** Why a position can't be used, or null when it can. */
export function fixRejectionReason(fix: unknown): FixRejection | null {
  if (!isRecord(fix)) return 'no-position';
  if (!isRecord(fix.coords)) return 'no-coords';
  const { latitude, longitude } = fix.coords;
  if (typeof latitude !== 'number' || typeof longitude !== 'number') return 'not-a-number';
  if (!Number.isFinite(latitude) || !Number.isFinite(longitude)) return 'not-finite';
  if (Math.abs(latitude) > 90 || Math.abs(longitude) > 180) return 'out-of-range';
  return latitude === 0 && longitude === 0 ? 'null-island' : null;
}

export const isValidPosition = (fix: unknown): fix is PositionFix => fixRejectionReason(fix) === null;

type MaybeFix = Partial<PositionFix> | null | undefined;

export function positionAccuracy(fix: MaybeFix): number | null {
  const accuracy = fix?.coords?.accuracy;
  return isFiniteNumber(accuracy) && accuracy > 0 ? accuracy : null;
}

export function positionAltitude(fix: MaybeFix): number | null {
  const altitude = fix?.coords?.altitude;
  return isFiniteNumber(altitude) ? altitude : null;
}

export function positionSpeed(fix: MaybeFix): number | null {
  const speed = fix?.coords?.speed;
  return isFiniteNumber(speed) && speed >= 0 ? speed : null;
}

/** The course over ground in [0, 360). */
export function positionHeading(fix: MaybeFix): number | null {
  const heading = fix?.coords?.heading;
  return isFiniteNumber(heading) ? normalizeDegrees(heading) : null;
}

/** How far clocks may differ. */
const futureTolerance = 60_000;

/** Null when the fix says no believable time. */
export function positionAgeMs(fix: MaybeFix, now = Date.now()): number | null {
  const timestamp = fix?.timestamp;
  if (!isFiniteNumber(timestamp) || timestamp <= 0 || timestamp > now + futureTolerance) return null;
  return Math.max(0, now - timestamp);
}

/** Now, when the fix says no time. */
export function positionTimestamp(fix: MaybeFix, now = Date.now()): number {
  const timestamp = fix?.timestamp;
  return isFiniteNumber(timestamp) && timestamp > 0 ? Math.min(timestamp, now) : now;
}

export type FixSource = 'ip' | 'gnss' | 'external' | 'network' | 'passive' | 'fused' | 'unknown';

const providerSources = new Map<unknown, FixSource>([
  ['gps', 'gnss'],
  ['external', 'external'],
  ['network', 'network'],
  ['passive', 'passive'],
  ['fused', 'fused'],
]);

export const positionSource = (fix: MaybeFix): FixSource =>
  fix?._approx === true ? 'ip' : (providerSources.get(fix?.provider) ?? 'unknown');

const sourceLabels: Record<FixSource, string> = {
  ip: 'internet address (city-level)',
  gnss: markForTranslation('GPS satellites'),
  external: 'external GNSS receiver',
  network: 'cell/Wi-Fi network',
  passive: 'another app’s fix',
  fused: 'fused provider',
  unknown: 'unknown source',
};

export const fixSourceLabel = (source: FixSource): string =>
  source === 'gnss' ? translateText(sourceLabels.gnss) : sourceLabels[source];

/** Such positions are hundreds of metres off, and need a network. */
export const isCoarseSource = (source: FixSource): boolean => source === 'network' || source === 'ip';

const isSatelliteSource = (source: FixSource): boolean => source === 'gnss' || source === 'external';

export const isMockPosition = (fix: MaybeFix): boolean => fix?.mock === true;

/** For so long a satellite's position holds against others. */
const satelliteHold = 15_000;
/** After so long any newer position is the better one. */
const outdated = 60_000;
/** In metres: so much worse may the next position of the same source be. */
const tolerableLoss = 200;

/** Whether the next position is shown in place of the current one. The times default to those of the fixes. */
export function shouldReplaceFix(
  current: PositionFix | null | undefined,
  next: PositionFix,
  times: { prevAt?: number; nextAt?: number } = {},
): boolean {
  if (!current || next === current) return true;
  const timeOf = (given: number | undefined, fix: PositionFix): number =>
    [given, Number(fix.timestamp)].find((time) => Number.isFinite(time)) ?? 0;
  const lead = timeOf(times.nextAt, next) - timeOf(times.prevAt, current);
  if (Math.abs(lead) > outdated) return lead > 0;

  const [source, nextSource] = [positionSource(current), positionSource(next)];
  if (isSatelliteSource(source) && !isSatelliteSource(nextSource) && lead < satelliteHold) return false;

  const [accuracy, nextAccuracy] = [positionAccuracy(current), positionAccuracy(next)];
  if (accuracy === null || nextAccuracy === null) return lead >= 0;
  if (nextAccuracy <= accuracy) return true;
  return lead > 0 && source === nextSource && nextAccuracy - accuracy <= tolerableLoss;
}

export type LocationProblemReason =
  /** The user has been told already. */
  | 'explained'
  | 'enable-refused'
  | 'disabled'
  | 'denied'
  | 'denied-soft'
  | 'ask-failed'
  | 'gms'
  | 'timeout'
  | 'plugin-missing'
  | 'unavailable'
  | 'web'
  | 'unknown';

/** The first that fits. The codes are those of browsers (1 to 3), of this app and of Android's location plugins. */
const problemSigns: { reason: LocationProblemReason; number?: number; code?: RegExp; message?: RegExp }[] = [
  { reason: 'explained', code: /^LOCATION_EXPLAINED$/ },
  { reason: 'enable-refused', code: /GLOC-0009/, message: /request to enable location was denied/i },
  {
    reason: 'disabled',
    code: /^LOCATION_DISABLED$|GLOC-0007|GLOC-0017/,
    message: /\blocation (services )?(are )?(not enabled|disabled|off)|network and location turned off/i,
  },
  {
    reason: 'denied',
    number: 1,
    code: /^PERMISSION_DENIED$|GLOC-0003/,
    message: /permission.*(denied|not granted)|denied.*permission/is,
  },
  { reason: 'gms', code: /GLOC-001[456]/, message: /google play services|location settings error/i },
  { reason: 'timeout', number: 3, code: /GLOC-0010/, message: /timed? ?out/i },
  {
    reason: 'plugin-missing',
    code: /^UNIMPLEMENTED$/,
    message: /not implemented|unimplemented|no such plugin|does not have an implementation/i,
  },
  { reason: 'unavailable', number: 2, code: /UNAVAILABLE$|GLOC-0002/ },
];

export function classifyLocationError(error: unknown): LocationProblemReason {
  const { code, message } = isRecord(error) ? error : {};
  const codeText = String(code ?? '');
  const text = String(message ?? error);
  const sign = problemSigns.find(
    (one) => (one.number !== undefined && code === one.number) || one.code?.test(codeText) || one.message?.test(text),
  );
  return sign?.reason ?? 'unknown';
}

/** An error with a code, in the shape of the browser's. */
export const locationError = (message: string, code: number | string): Error & { code: number | string } =>
  Object.assign(new Error(message), { code });

/** In words, for the diagnostics report. */
export function describeLocationError(error: unknown): string {
  const { code, message } = isRecord(error) ? error : { message: error };
  const text = message ? String(message) : 'unknown error';
  return code ? `${text} (code ${code})` : text;
}
