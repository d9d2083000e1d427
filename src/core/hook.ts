/** A call from a base module to a module above it: the base declares the hook, `app/wiring.ts` connects it. */
import { moduleState } from './module-state';

/** Until the hook is connected, and in tests, `standIn` answers. What needs a feature stays hidden while it isn't there. */
export function hook<Args extends unknown[], Result>(standIn: (...args: Args) => Result) {
  const state = moduleState(() => ({ target: standIn }));
  const connect = (target: typeof standIn): void => {
    state.target = target;
  };
  const isConnected = (): boolean => state.target !== standIn;
  return Object.assign((...args: Args): Result => state.target(...args), { connect, isConnected });
}
