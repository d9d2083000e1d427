import { attempt } from './error-log';
import { onKeepConnections } from './hook';
import { moduleState } from './module-state';

/** Those who want to hear of something. One that fails is noted in the error log under `where`; the others hear of it. */
export function createListeners<Args extends unknown[]>(where: string) {
  type Listener = (...args: Args) => unknown;
  let first: Listener[] = [];
  const state = moduleState(() => ({ listeners: new Set(first) }));
  onKeepConnections(() => {
    first = [...state.listeners];
  });
  return {
    /** Returns the function that removes the listener. Plugins may pass what is none; it is left out. */
    add(listener: Listener): () => void {
      if (typeof listener === 'function') state.listeners.add(listener);
      return () => void state.listeners.delete(listener);
    },
    tell(...args: Args): void {
      for (const listener of state.listeners) void attempt(where, () => listener(...args));
    },
  };
}
