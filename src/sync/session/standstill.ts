/**
 * Whether the page stood still until just now, as on a device that slept with an open connection. What comes then can have
 * waited here, and its sender doesn't know of that.
 */
import { moduleState } from '../../core/module-state';

// Milliseconds
/** The timers of a hidden page run once a minute. */
const longestPause = 75_000;
/** In which the page takes what has waited for it. */
const wakingTime = 10_000;

/** `ranAt` is 0 until a link opens. */
const state = moduleState(() => ({ ranAt: 0, last: { from: 0, until: 0 } }));

/** When a link has opened: nothing can have waited. */
export function beginRunning(): void {
  state.ranAt = Date.now();
}

/** Every few seconds from then on. */
export function noteRunning(): void {
  const now = Date.now();
  if (state.ranAt && now - state.ranAt > longestPause) state.last = { from: state.ranAt, until: now };
  if (state.ranAt) state.ranAt = now;
}

/** For how long what comes now can have waited here, in milliseconds. */
export function longestWaitHere(): number {
  noteRunning();
  const { from, until } = state.last;
  return Date.now() - until < wakingTime ? Date.now() - from : 0;
}
