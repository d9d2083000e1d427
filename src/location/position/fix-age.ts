/**
 * How old positions are. Satellites know the time, and a device may not: on one whose clock is an hour fast, each position
 * would look an hour old, and one that is slow would take an hour's track for the present. How far the clock is off shows
 * in live positions: their stamps advance as fast as it does. A remembered position has the same stamp each time, and those
 * that a shell hands over after a sleep come all at once.
 */
import { moduleState } from '../../core/module-state';
import { isCoarseSource, type PositionFix, positionAgeMs, positionSource } from './fixes';

// In milliseconds
const steadyTime = 3000;
/** Positions take more or less time to arrive. */
const jitter = 1500;

const state = moduleState(() => ({
  /** By how much the clock is ahead of the stamps; negative for a slow one. */
  lead: 0,
  /** What the last positions agree on, and since when. */
  steady: { since: 0, lead: Number.NaN },
}));

export const clockLead = (): number => state.lead;

/** As it was known to an earlier page. */
export function restoreClockLead(lead: number): void {
  state.lead = lead;
}

/** The network's positions have the device's own time. */
const hasOwnTime = (fix: PositionFix): boolean => isCoarseSource(positionSource(fix));

/** To be called with each position as it arrives; of several at once, with the newest first. */
export function noteStamp(fix: PositionFix): void {
  const now = Date.now();
  const lead = now - Number(fix.timestamp);
  if (hasOwnTime(fix) || !Number.isFinite(lead) || lead === now) return;
  if (!(Math.abs(lead - state.steady.lead) <= jitter)) state.steady = { since: now, lead };
  if (now - state.steady.since >= steadyTime) state.lead = state.steady.lead;
  state.lead = Math.min(state.lead, lead); // no position is from the future
}

/** In milliseconds. A position that says no believable time is of now. */
export const fixAge = (fix: PositionFix): number =>
  positionAgeMs(fix, Date.now() - (hasOwnTime(fix) ? 0 : state.lead)) ?? 0;
