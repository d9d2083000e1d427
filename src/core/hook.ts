/**
 * A call from a module to one above it. The base module declares the hook; the module that answers connects it at its
 * end, so that whoever loads that code has its hooks connected.
 */
import { moduleState } from './module-state';

const keepers: (() => void)[] = [];

/** For what modules connect as they load. */
export function onKeepConnections(keep: () => void): void {
  keepers.push(keep);
}

/** Until the hook is connected, `standIn` answers. */
export function hook<Args extends unknown[], Result>(standIn: (...args: Args) => Result) {
  let first = standIn;
  const state = moduleState(() => ({ target: first }));
  onKeepConnections(() => {
    first = state.target;
  });
  const connect = (target: typeof standIn): void => {
    state.target = target;
  };
  return Object.assign((...args: Args): Result => state.target(...args), { connect });
}

/** For tests, which reset the state of all modules: what the modules have connected by now stays connected. */
export function keepConnections(): void {
  for (const keep of keepers) keep();
}
