/**
 * While a download runs, the service worker stores none of the tiles that it passes on: they would be stored twice. Its
 * pause ends by itself when it isn't renewed.
 */
import { moduleState } from '../../core/module-state';

const renewal = 45_000; // ms

const state = moduleState(() => ({ timer: undefined as ReturnType<typeof setInterval> | undefined }));

function post(on: boolean, heartbeat: boolean): boolean {
  const worker = navigator.serviceWorker?.controller;
  worker?.postMessage({ type: 'TILE_STORE_PAUSE', on, heartbeat });
  return Boolean(worker);
}

/** False when no worker heard it. */
export function pauseWorkerTileStore(on: boolean): boolean {
  clearInterval(state.timer);
  const isHeard = post(on, false);
  if (on && isHeard) state.timer = setInterval(() => post(true, true), renewal);
  return isHeard;
}
