/**
 * When a tab crashes while it writes to a cache, the browser can leave all questions about that cache unanswered until it
 * is closed. That must hold up nothing that can do without: the app then starts from the network, and tiles come from there.
 */
import { moduleState } from './module-state';
import { wait } from './timing';

const usualPatience = 2000; // ms
/** Once the cache has not answered: each of the app's files would take that long. */
const shortPatience = 100; // ms

const state = moduleState(() => ({ silent: new Set<string>() }));

/** Undefined when the cache takes too long. */
export async function readInTime<Result>(
  cacheName: string,
  read: () => Promise<Result>,
  patience = usualPatience,
): Promise<Result | undefined> {
  const answer = read().then((result) => {
    state.silent.delete(cacheName);
    return { result };
  });
  const first = await Promise.race([answer, wait(state.silent.has(cacheName) ? shortPatience : patience)]);
  if (!first) state.silent.add(cacheName);
  return first?.result;
}
