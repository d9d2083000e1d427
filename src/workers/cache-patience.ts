/** A browser that doesn't answer for its caches must not keep the app from starting: it then starts from the network. */
import { moduleState } from '../core/module-state';
import { wait } from '../core/timing';

const usualPatience = 2000; // ms
/** Once a cache has not answered: each of the app's files would take that long. */
const shortPatience = 100; // ms

const state = moduleState(() => ({ patience: usualPatience }));

/** Undefined when the cache takes too long. */
export async function readInTime<Result>(
  read: () => Promise<Result>,
  limit = state.patience,
): Promise<Result | undefined> {
  const answer = read().then((result) => {
    state.patience = usualPatience;
    return { result };
  });
  const first = await Promise.race([answer, wait(limit)]);
  if (!first) state.patience = shortPatience;
  return first?.result;
}
