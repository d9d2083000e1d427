/** Wakes a map that the browser has left behind: after the start, in the background, or without a network. */
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { currentMap } from '../map-view';
import { retryFailedTiles } from './failed-tiles';

const state = moduleState(() => ({ isWatching: false, isPressed: false }));

const patience = 1000; // ms

export function nudgeMap(): void {
  const map = currentMap();
  if (!map || document.hidden) return;
  if (state.isPressed) {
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
  const followPress = ({ type }: Event): void => {
    state.isPressed = type === 'pointerdown';
  };
  for (const type of ['pointerdown', 'pointerup', 'pointercancel']) window.addEventListener(type, followPress, true);
  document.addEventListener('visibilitychange', nudgeAfter(400)); // a hidden page isn't nudged
  window.addEventListener('online', nudgeAfter(800));
  window.addEventListener('pageshow', nudgeAfter(400));
}
