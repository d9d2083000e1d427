/**
 * Whether GPS is on, and where the user is. `position-watch.ts` writes the position, `follow/` the modes and the heading;
 * all others read, and listen below.
 */
import type { LatLng } from '../../core/geo/lat-lng';
import { createListeners } from '../../core/listeners';
import { moduleState } from '../../core/module-state';
import type { FixRejection, FixSource, PositionFix } from './fixes';

export type OwnPosition = { readonly _lat: number; readonly _lng: number; getLatLng(): LatLng };

/** May be stopped more than once. */
export type LocationWatchHandle = { stop(): void };

export const gps = moduleState(() => ({
  gpsMode: 'off' as 'off' | 'locked',
  /** Never an estimate from the internet address. */
  ownPosition: null as OwnPosition | null,
  /** The radius in metres. */
  accuracy: null as number | null,
  /** A city-level estimate from the internet address, while nothing better is known. It is for the map's eyes only. */
  estimate: null as PositionFix | null,

  isFollowing: false,
  isHeadingUp: false,
  isHardLocked: false,
  /** The smoothed compass heading in degrees. */
  heading: null as number | null,

  locationWatch: null as LocationWatchHandle | 'pending' | null,
  /** The last accepted fix. */
  lastFix: null as PositionFix | null,
  /** When the newest usable fix was taken, on both of `clocks`. */
  newestFixAt: null as number[] | null,
  /** The same of the fix that is shown: a newer one may have been too poor to replace it. */
  shownFixAt: null as number[] | null,
  fixSource: 'unknown' as FixSource,

  // For the diagnostics report
  rejected: {} as Partial<Record<FixRejection, number>>,
  lastError: null as string | null,
  isMockSeen: false,
}));

/** Told after each accepted fix. The first is the first since there was no position. */
export const positionListeners = createListeners<[fix: PositionFix, isFirst: boolean]>('own-position');
/** Told of an estimate in `gps.estimate`. The user's position stays unknown. */
export const estimateListeners = createListeners<[fix: PositionFix]>('position-estimate');
/**
 * Told when GPS went off, or a receiver whose positions were shown without it (`wasOn` is false then): whatever follows
 * the user ends. Often it's the device that ends it; `isChoice`: the user has.
 */
export const gpsOffListeners = createListeners<[isChoice: boolean, wasOn: boolean]>('gps-off');
/**
 * Told when `gpsMode`, the watch, a follow mode or the heading changed, and every few seconds while there is a position,
 * which gets old: for buttons and readouts.
 */
export const gpsChangeListeners = createListeners('gps-change');

/** Milliseconds after which a position no longer tells where the user is. */
export const staleAge = 45_000;

/** The first never jumps but stands still while the device sleeps; the second can be set. */
const clocks = (): number[] => [performance.now(), Date.now()];

/** Rather too many milliseconds than too few. */
const ageSince = (takenAt: number[] | null): number | null =>
  takenAt && Math.max(0, ...clocks().map((now, index) => now - takenAt[index]));

/** Milliseconds since the newest usable fix: whether positions still come. */
export const lastFixAgeMs = (): number | null => ageSince(gps.newestFixAt);

/** The user may be elsewhere by now, whatever the map shows. */
export const isPositionOld = (): boolean => (lastFixAgeMs() ?? 0) > staleAge;

/** Milliseconds since the user was where the map shows them. */
export const shownFixAgeMs = (): number | null => ageSince(gps.shownFixAt);

export function noteShownFix(age: number): void {
  gps.shownFixAt = clocks().map((now) => now - age);
}

export function noteNewestFix(age: number, source: FixSource): void {
  const newest = lastFixAgeMs();
  if (newest !== null && age > newest) return;
  gps.newestFixAt = clocks().map((now) => now - age);
  gps.fixSource = source;
}
