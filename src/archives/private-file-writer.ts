/**
 * Writes private files by way of a worker: up to twice as fast as the page's own streams, and possible in browsers that
 * have none. The file comes together under another name, so that the old one stays until the new one is complete.
 */
import { transfer, wrap } from 'comlink';
import { renameFile } from '../core/storage/private-file';
import type { StorageSink } from './gathered-stream';
import type { PrivateFileWorker } from './private-file-worker';

/** The folder is one at the root. */
export async function openPrivateFileWriter(folder: FileSystemDirectoryHandle, fileName: string): Promise<StorageSink> {
  const unfinishedName = fileName.replace(/\.pmtiles$/i, '.tmp');
  const handle = await folder.getFileHandle(unfinishedName, { create: true });
  const worker = new Worker(new URL('./private-file-worker.ts', import.meta.url), { type: 'module' });
  const writer = wrap<PrivateFileWorker>(worker);
  const drop = async () => {
    worker.terminate();
    await folder.removeEntry(unfinishedName);
  };
  try {
    await Promise.race([writer.open(folder.name, unfinishedName), failedStart(worker)]);
  } catch (error) {
    await drop().catch(() => {}); // the first failure is the one to tell of
    throw error;
  }
  return {
    write: (position, bytes) => writer.write(position, transfer(bytes, [bytes.buffer])),
    async close() {
      await writer.close();
      await renameFile(handle, folder, fileName);
      worker.terminate();
    },
    async abort() {
      await writer.close().finally(drop);
    },
  };
}

/** Its script can't be had, for example. */
const failedStart = (worker: Worker): Promise<never> =>
  new Promise((_, reject) => {
    worker.onerror = ({ message }) => reject(new Error(message || 'the file worker did not start'));
  });
