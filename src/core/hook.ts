/** A call from a base module to a module above it: the base declares the hook, `app/wiring.ts` connects it. */
import { moduleState } from './module-state';

/** The hooks that nothing is connected to. */
export const unansweredHooks = new Set<string>();

/** Until the hook is connected, and in tests, `standIn` answers. What needs a feature stays hidden while it isn't there. */
export function hook<Args extends unknown[], Result>(name: string, standIn: (...args: Args) => Result) {
  const state = moduleState(() => ({ target: standIn }));
  unansweredHooks.add(name);
  const connect = (target: typeof standIn): void => {
    state.target = target;
    unansweredHooks.delete(name);
  };
  const isConnected = (): boolean => !unansweredHooks.has(name);
  return Object.assign((...args: Args): Result => state.target(...args), { connect, isConnected });
}
