/**
 * An access point can swallow all data and close nothing. So after a silence a second socket is opened to the same place,
 * and closed at once. While nobody speaks, that is done less and less often.
 */
import { probeFirstOpen } from './bridge-search';

// Milliseconds
const firstSilence = 45_000;
const longestSilence = 360_000;

/** For one of the addresses to open is enough. */
export function createSilenceWatch(urls: readonly string[], getTimeLimit: () => number, onLost: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let pause = firstSilence;

  function begin(next = firstSilence): void {
    pause = next;
    clearTimeout(timer);
    const current = setTimeout(async () => {
      for (let attempt = 0; attempt < 2; attempt++) {
        const isThere = (await probeFirstOpen(urls, { timeoutMs: getTimeLimit() })) !== null;
        if (timer !== current) return;
        if (isThere) return begin(Math.min(2 * pause, longestSilence));
      }
      onLost();
    }, pause);
    timer = current;
  }

  return {
    begin,
    /** Something was sent that matters. It doesn't put off a check that is near. */
    hurry: () => pause > firstSilence && begin(),
    end(): void {
      clearTimeout(timer);
      timer = undefined;
    },
  };
}
