/** The second copies of records, each in a file of its own. */
import { attempt } from '../../error-log';
import { canCopy, copyFolderName } from './copied-stores';

const ending = '.json';
export const fileNameOf = (key: string): string => encodeURIComponent(key) + ending;

export async function openCopyFolder(database: string): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory();
  const folder = await root.getDirectoryHandle(copyFolderName, { create: true });
  return folder.getDirectoryHandle(database, { create: true });
}

/** One page at a time. */
export const inCopyTurn = <Result>(run: () => Promise<Result>): Promise<Result> =>
  navigator.locks.request(copyFolderName, run) as Promise<Result>;

/** Fails when there is none. */
export async function readRecord(database: string, key: string): Promise<unknown> {
  const file = await (await openCopyFolder(database)).getFileHandle(fileNameOf(key));
  return JSON.parse(await (await file.getFile()).text());
}

/** A damaged copy doesn't keep the others away. */
export async function readRecords(database: string): Promise<[key: string, value: unknown][]> {
  const records: [string, unknown][] = [];
  for await (const [name, entry] of (await openCopyFolder(database)).entries()) {
    if (!name.endsWith(ending)) continue; // one that was never completed
    await attempt('read-second-copy', async () => {
      const file = await (entry as FileSystemFileHandle).getFile();
      records.push([decodeURIComponent(name.slice(0, -ending.length)), JSON.parse(await file.text())]);
    });
  }
  return records;
}

/** For data that the user clears. */
export async function removeCopies(database: string): Promise<void> {
  if (!canCopy()) return;
  await inCopyTurn(async () => {
    const root = await navigator.storage.getDirectory();
    const folder = await root.getDirectoryHandle(copyFolderName);
    await folder.removeEntry(database, { recursive: true });
  }).catch((error) => {
    if (error.name !== 'NotFoundError') throw error;
  });
}
