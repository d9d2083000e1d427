/** Makes saved archives: first the file, and the record once the file is complete. */
import { tellOtherTabs } from './archive-changes';
import { deleteArchiveFile } from './archive-files';
import type { ArchiveRecord, ArchiveStorage } from './archive-record';
import type { ArchiveFileHandle } from './native-archive-store';
import { archiveStore } from './offline-stores';
import { toStorageFullError } from './storage-full-error';
import { requestPersistentStorage } from './storage-status';
import { createArchiveFile } from './write-files';

const lockPrefix = 'quarlith-archive:';

/** While `work` runs, no tab takes the file for a forgotten one and removes it. */
export const guardArchiveFile = <Result>(fileName: string, work: () => Promise<Result>): Promise<Result> =>
  navigator.locks.request(lockPrefix + fileName, work);

export async function guardedArchiveFiles(): Promise<string[]> {
  const { held = [], pending = [] } = await navigator.locks.query();
  const names = [...held, ...pending].map(({ name = '' }) => name);
  return names.filter((name) => name.startsWith(lockPrefix)).map((name) => name.slice(lockPrefix.length));
}

/** Of a file's name without its ending, for the screens. */
export const tidyArchiveName = (name: string): string => name.replace(/[_-]+/g, ' ').trim();

export type ArchiveFile = { fileName: string; storage: ArchiveStorage; handle: ArchiveFileHandle };
type Description = Omit<ArchiveRecord, 'id' | 'fileName' | 'storage' | 'importedAt'>;

/**
 * `write` fills the file and tells what is in it. A failure leaves neither file nor record; that of a full storage comes
 * with its message for the user.
 */
export function saveNewArchive(id: string, write: (file: ArchiveFile) => Promise<Description>): Promise<ArchiveRecord> {
  const fileName = `${id}.pmtiles`;
  return guardArchiveFile(fileName, async () => {
    void requestPersistentStorage();
    const file = { fileName, ...(await createArchiveFile(fileName)) };
    try {
      const description = await write(file);
      const { storage } = file;
      const record = { id, fileName, storage, ...description, importedAt: Date.now() };
      await archiveStore.setItem(id, record);
      tellOtherTabs();
      return record;
    } catch (error) {
      const failure = await toStorageFullError(error);
      await deleteArchiveFile(file).catch(() => {}); // the sweep takes it
      throw failure;
    }
  });
}
