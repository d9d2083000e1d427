/** For work that two open tabs would spoil for each other. */
import { moduleState } from './module-state';

/** By name, for pages without https: they have no locks, and hardly ever a second tab. */
const state = moduleState(() => ({ turns: new Map<string, Promise<unknown>>() }));

/** Waits for its turn among the tabs, and in this one. */
export function oneTabAtATime<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const locks = globalThis.navigator?.locks;
  if (locks) return locks.request(name, work) as Promise<Result>;
  const turn = (state.turns.get(name) ?? Promise.resolve()).then(work);
  state.turns.set(
    name,
    turn.catch(() => {}),
  );
  return turn;
}
