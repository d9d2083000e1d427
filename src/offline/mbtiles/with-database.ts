/** Runs SQLite for one task. Its files are in a folder of their own, which a Web Lock of the same name protects. */
import { type Remote, wrap } from 'comlink';
import { archiveFolder } from '../../archives/archive-files';
import { newArchiveId } from '../../archives/archive-record';
import type { SqliteWorker } from './database-worker';
import { databaseFolder } from './left-databases';

export async function withDatabase<Result>(task: (database: Remote<SqliteWorker>) => Promise<Result>): Promise<Result> {
  await archiveFolder(); // says why when the browser has no such storage
  const folder = `${databaseFolder}/${newArchiveId()}`;
  return navigator.locks.request(folder, async () => {
    const worker = new Worker(new URL('./database-worker.ts', import.meta.url), { type: 'module' });
    const failure = new Promise<never>((_, reject) => {
      worker.onerror = ({ message }) => reject(new Error(message || 'the database worker failed to load'));
    });
    const database = wrap<SqliteWorker>(worker);
    try {
      await Promise.race([failure, database.start(folder)]);
      return await task(database);
    } finally {
      await Promise.race([failure, database.close()]).catch(() => {}); // the sweep takes what is left
      worker.terminate();
    }
  });
}
