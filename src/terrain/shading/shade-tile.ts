/** Has tiles shaded in turn: those that the map no longer wants when their turn comes are left out. */
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { type RunningWorker, runWorker } from '../../core/running-worker';
import { type ShadedTile, shadePicture } from './shade-picture';
import type { SlopeWorker } from './slope-worker';

const state = moduleState(() => ({
  worker: null as RunningWorker<SlopeWorker> | null,
  /** The last tile of each queue. With two, one picture is decoded while another is shaded. */
  queues: [Promise.resolve(), Promise.resolve()] as Promise<unknown>[],
}));

function getSlopeWorker(): RunningWorker<SlopeWorker> {
  state.worker ??= runWorker<SlopeWorker>(
    new Worker(new URL('./slope-worker.ts', import.meta.url), { type: 'module' }),
    () => {
      state.worker = null;
    },
  );
  return state.worker;
}

/** Where the worker can't, the page does it. */
async function shadeAnywhere(...work: Parameters<typeof shadePicture>): Promise<ShadedTile | null> {
  try {
    const { remote, answer } = getSlopeWorker();
    return await answer(remote.shade(...work));
  } catch (error) {
    recordError(error, 'slope-worker', 'warn');
    return shadePicture(...work);
  }
}

export function shadeTile(signal: AbortSignal, ...work: Parameters<typeof shadePicture>): Promise<ShadedTile | null> {
  const [next, other] = state.queues;
  const result = next.then(() => {
    signal.throwIfAborted();
    return shadeAnywhere(...work);
  });
  state.queues = [other, result.catch(() => {})]; // whoever asked for the tile hears of it
  return result;
}
