/** Has the copies written by a worker, so that the page never waits. */
import { moduleState } from '../../module-state';
import { type RunningWorker, runWorker } from '../../running-worker';
import type { CopyWorker } from './copy-worker';

const state = moduleState(() => ({
  worker: undefined as RunningWorker<CopyWorker> | undefined,
  /** The databases of which this page has copied something. */
  known: new Set<string>(),
}));

function copyWorker(): RunningWorker<CopyWorker> {
  const start = () => new Worker(new URL('./copy-worker.ts', import.meta.url), { type: 'module' });
  state.worker ??= runWorker<CopyWorker>(start(), () => {
    state.worker = undefined;
  });
  return state.worker;
}

/** The first time, all records are compared: a page that was closed can have changed some, and not copied them. */
export async function copyRecords(database: string, changed: readonly string[]): Promise<void> {
  const { answer, remote } = copyWorker();
  const isKnown = state.known.delete(database); // should this fail, the next copy makes up for it
  await answer(remote.copy(database, isKnown ? [...changed] : null));
  state.known.add(database);
}
