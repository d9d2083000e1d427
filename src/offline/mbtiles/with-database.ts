/** Runs SQLite for one task. Its files are in a folder of their own, which a Web Lock of the same name protects. */

import { type Remote, wrap } from 'comlink';
import { archiveFolder } from '../../archives/archive-files';
import { anySignal } from '../../core/older-browsers';
import { makeRandomId } from '../../core/random-id';
import { untilStopped, wait } from '../../core/timing';
import type { SqliteWorker } from './database-worker';
import { databaseFolder } from './left-databases';

const closeLimit = 3000; // ms; a worker may be in a query that never ends

/** `stop` ends the task with a failure, whatever the database is doing. */
export async function withDatabase<Result>(
  task: (database: Remote<SqliteWorker>) => Promise<Result>,
  stop?: AbortSignal,
): Promise<Result> {
  await archiveFolder(); // says why when the browser has no such storage
  const folder = `${databaseFolder}/${makeRandomId()}`;
  return navigator.locks.request(folder, async () => {
    stop?.throwIfAborted();
    const worker = new Worker(new URL('./database-worker.ts', import.meta.url), { type: 'module' });
    const failure = new AbortController();
    worker.onerror = ({ message }) => failure.abort(new Error(message || 'the database worker failed to load'));
    const ending = anySignal(failure.signal, stop);
    const database = wrap<SqliteWorker>(worker);
    try {
      const answering = answerOrFail(database, ending);
      await answering.start(folder);
      return await task(answering);
    } finally {
      await Promise.race([database.close(), wait(closeLimit)]).catch(() => {}); // the sweep takes what is left
      worker.terminate();
    }
  });
}

/** Without it, a call to a worker that has ended would wait for ever. */
const answerOrFail = (database: Remote<SqliteWorker>, ending: AbortSignal): Remote<SqliteWorker> =>
  new Proxy(database, {
    get(target, name) {
      const call = target[name as keyof SqliteWorker] as (...values: unknown[]) => Promise<unknown>;
      return (...values: unknown[]) => untilStopped(call(...values), ending);
    },
  });
