/** Limits how often a readout is drawn while the map moves. */
import { moduleState } from '../../core/module-state';

/** In ms. All readouts have the same, and so change in the same frames: the browser then lays the page out less often. */
const readoutInterval = 120;

/** Requests run at once after a pause of the interval, else at its end. */
export function createThrottle(run: () => void, interval = readoutInterval) {
  const state = moduleState(() => ({
    timer: undefined as ReturnType<typeof setTimeout> | undefined,
    lastRun: Number.NEGATIVE_INFINITY,
  }));
  const cancel = () => {
    clearTimeout(state.timer);
    state.timer = undefined;
  };
  const runNow = () => {
    cancel();
    state.lastRun = performance.now();
    run();
  };
  return {
    cancel,
    runNow,
    request(): void {
      if (state.timer !== undefined) return;
      const pause = state.lastRun + interval - performance.now();
      if (pause <= 0) runNow();
      else state.timer = setTimeout(runNow, pause);
    },
  };
}
