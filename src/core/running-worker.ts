/** A worker that answers calls for as long as it runs. */
import { type Remote, wrap } from 'comlink';
import { untilStopped } from './timing';

export type RunningWorker<Calls> = {
  remote: Remote<Calls>;
  /** Calls to a worker that has failed are never answered: this ends the wait. */
  answer<Result>(call: Promise<Result>): Promise<Result>;
};

/** One that fails is ended; `onFailure` forgets it, so that the next call starts another. */
export function runWorker<Calls>(worker: Worker, onFailure: () => void): RunningWorker<Calls> {
  const failure = new AbortController();
  worker.onerror = ({ message }) => {
    worker.terminate();
    onFailure();
    failure.abort(new Error(message || 'worker failed'));
  };
  return { remote: wrap<Calls>(worker), answer: (call) => untilStopped(call, failure.signal) };
}
