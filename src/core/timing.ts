/** Waiting, and work that waits until the page has nothing better to do. */
import { attempt } from './error-log';
import { moduleState } from './module-state';

export const wait = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * For what the user sees: runs after the delay, or when the page is seen again after that time. Timers stand still while
 * the device sleeps, and nobody looks at a hidden page. Returns what ends the waiting.
 */
export function runLater(run: () => void, delay: number): () => void {
  const due = Date.now() + delay;
  let isOver = false;
  const runIfSeen = (): void => {
    if (document.hidden || !(isOver || Date.now() >= due)) return;
    cancel();
    run();
  };
  const timer = setTimeout(() => {
    isOver = true;
    runIfSeen();
  }, delay);
  const cancel = (): void => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', runIfSeen);
  };
  document.addEventListener('visibilitychange', runIfSeen);
  return cancel;
}

/**
 * Fails when the signal is aborted, whatever becomes of the work. The signal keeps nothing of work that has ended, as a
 * race with one lasting promise would.
 */
export function untilStopped<Result>(work: Promise<Result>, stop: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const fail = (): void => reject(stop.reason);
    if (stop.aborted) fail();
    stop.addEventListener('abort', fail);
    work.then(resolve, reject).finally(() => stop.removeEventListener('abort', fail));
  });
}

/** Milliseconds of work at a time, so that work on thousands of items doesn't stop the page. */
const sliceTime = 8;

/** For long work, which calls the function between its parts. A page that is being closed has no later. */
export function startSlices(): () => Promise<void> {
  let end = performance.now() + sliceTime;
  return async () => {
    if (performance.now() < end || globalThis.document?.hidden) return;
    await new Promise((resolve) => setTimeout(resolve));
    end = performance.now() + sliceTime;
  };
}

/** Safari has no idle callbacks: there the work runs on the next turn. */
function whenIdle(run: () => void, timeout: number): void {
  if (typeof globalThis.requestIdleCallback === 'function') requestIdleCallback(run, { timeout });
  else setTimeout(run, 0);
}

/** Runs the task in the first idle period after the delay. Its failure is recorded under the tag. */
export function scheduleIdleTask(tag: string, task: () => unknown, delay = 12_000, idleTimeout = 15_000): void {
  setTimeout(() => {
    whenIdle(() => void attempt(tag, task), idleTimeout);
  }, delay);
}

export const yieldToIdle = (): Promise<void> => new Promise((resolve) => whenIdle(resolve, 80));

/** Calls come in bursts: `run` answers all that come before the next frame at once. */
export function oncePerFrame(run: () => void): () => void {
  const state = moduleState(() => ({ isWaiting: false }));
  return () => {
    if (state.isWaiting) return;
    state.isWaiting = true;
    requestAnimationFrame(() => {
      state.isWaiting = false;
      run();
    });
  };
}
