/** Limits how often a readout is drawn while the map moves. */

/** In ms. All readouts have the same, and so change in the same frames: the browser then lays the page out less often. */
const readoutInterval = 120;

/** Requests run at once after a pause of the interval, else at its end. */
export function createThrottle(run: () => void, interval = readoutInterval) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastRun = Number.NEGATIVE_INFINITY;

  const cancel = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  const runNow = () => {
    cancel();
    lastRun = performance.now();
    run();
  };
  return {
    cancel,
    runNow,
    request(): void {
      if (timer !== undefined) return;
      const pause = lastRun + interval - performance.now();
      if (pause <= 0) runNow();
      else timer = setTimeout(runNow, pause);
    },
  };
}
