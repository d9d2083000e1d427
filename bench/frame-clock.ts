/**
 * A clock that goes on with the frames of the map. A page then draws the same frames however busy the machine is, and what
 * it does now and then, such as drawing its readouts, comes as often as on a phone.
 */
import { restoreNow, setNow } from 'maplibre-gl';

const frameTime = 1000 / 30; // ms

const { setTimeout: setRealTimeout, clearTimeout: clearRealTimeout } = window;
const timers = new Map<number, { due: number; run: () => void }>();
/** Below zero, where the browser has none. */
let lastId = 0;

window.clearTimeout = (id) => {
  timers.delete(id as number);
  clearRealTimeout(id);
};

function runTimer(id: number): void {
  const timer = timers.get(id);
  timers.delete(id);
  timer?.run();
}

export function startFrameClock() {
  let now = performance.now();
  setNow(now);
  performance.now = () => now;
  window.setTimeout = ((run: () => void, delay = 0) => {
    if (delay === 0) return setRealTimeout(run);
    timers.set(--lastId, { due: now + delay, run });
    return lastId;
  }) as typeof setTimeout;
  return {
    nextFrame(): void {
      now += frameTime;
      setNow(now);
      for (const [id, { due }] of timers) if (due <= now) setRealTimeout(() => runTimer(id));
    },
    stop(): void {
      restoreNow();
      Reflect.deleteProperty(performance, 'now');
      window.setTimeout = setRealTimeout;
      for (const [id, { due }] of timers) setRealTimeout(() => runTimer(id), due - now);
    },
  };
}
