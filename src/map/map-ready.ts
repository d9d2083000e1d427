/** Settles once: when the map has loaded for the first time, or when start-up stops waiting for it. */
import { moduleState } from '../core/module-state';

function deferred() {
  let resolve = () => {};
  const promise = new Promise<void>((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
}

const state = moduleState(deferred);

export const mapReady = (): Promise<void> => state.promise;

export function markMapReady(): void {
  state.resolve();
}
