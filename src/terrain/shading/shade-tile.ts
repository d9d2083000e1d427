/** Has tiles shaded in turn: those that the map no longer wants when their turn comes are left out. */
import { type Remote, wrap } from 'comlink';
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { untilStopped } from '../../core/timing';
import { shadePicture } from './shade-picture';
import type { SlopeWorker } from './slope-worker';

type RunningWorker = { remote: Remote<SlopeWorker>; failure: AbortSignal };

const state = moduleState(() => ({
  worker: undefined as RunningWorker | undefined,
  /** The last tile of each queue. With two, one picture is decoded while another is shaded. */
  queues: [Promise.resolve(), Promise.resolve()] as Promise<unknown>[],
}));

/** The first tile starts the worker. One that fails is ended, and the next tile starts another. */
function getSlopeWorker(): RunningWorker {
  if (state.worker) return state.worker;
  const worker = new Worker(new URL('./slope-worker.ts', import.meta.url), { type: 'module' });
  const failure = new AbortController();
  worker.onerror = ({ message }) => {
    worker.terminate();
    state.worker = undefined;
    failure.abort(new Error(message || 'slope worker failed'));
  };
  state.worker = { remote: wrap<SlopeWorker>(worker), failure: failure.signal };
  return state.worker;
}

/** Where the worker can't, the page does it. */
async function shadeAnywhere(...work: Parameters<typeof shadePicture>): Promise<ArrayBuffer | null> {
  try {
    const { remote, failure } = getSlopeWorker();
    return await untilStopped(remote.shade(...work), failure);
  } catch (error) {
    recordError(error, 'slope-worker', 'warn');
    return shadePicture(...work);
  }
}

export function shadeTile(signal: AbortSignal, ...work: Parameters<typeof shadePicture>): Promise<ArrayBuffer | null> {
  const [next, other] = state.queues;
  const result = next.then(() => {
    signal.throwIfAborted();
    return shadeAnywhere(...work);
  });
  state.queues = [other, result.catch(() => {})]; // whoever asked for the tile hears of it
  return result;
}
