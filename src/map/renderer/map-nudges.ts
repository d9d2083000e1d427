/** Wakes a map that the browser has left behind: after the start, in the background, or without a network. */
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { currentMap } from '../map-view';
import { retryFailedTiles } from './failed-tiles';

const state = moduleState(() => ({
  isWatching: false,
  /** When a gesture that has begun will be on its way, in milliseconds since 1970. */
  busyUntil: 0,
}));

const patience = 1000; // ms

export function nudgeMap(): void {
  const map = currentMap();
  if (!map || document.hidden) return;
  if (Date.now() < state.busyUntil) {
    setTimeout(nudgeMap, patience); // measuring the map would end the gesture that begins
    return;
  }
  try {
    map.invalidateSize();
    map.triggerRepaint();
    if (!map.isMoving()) map.jumpTo({ center: map.getCenter() });
    retryFailedTiles();
  } catch (error) {
    recordError(error, 'map-nudge', 'warn');
  }
}

const nudgeAfter = (delay: number) => () => void setTimeout(nudgeMap, delay);

export function scheduleMapNudges(): void {
  for (const delay of [1500, 4000, 9000, 20_000]) setTimeout(nudgeMap, delay);
  if (state.isWatching) return;
  state.isWatching = true;
  const gestures = { pointerdown: Infinity, pointerup: 0, pointercancel: 0, wheel: patience };
  for (const [type, length] of Object.entries(gestures)) {
    const follow = (): void => {
      state.busyUntil = Date.now() + length;
    };
    window.addEventListener(type, follow, { capture: true, passive: true });
  }
  document.addEventListener('visibilitychange', nudgeAfter(400)); // a hidden page isn't nudged
  window.addEventListener('online', nudgeAfter(800));
  window.addEventListener('pageshow', nudgeAfter(400));
}
