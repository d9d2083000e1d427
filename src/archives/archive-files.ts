/** Where the files of archives are: in the Android shell's store, else in a private folder of the browser. */
import { moduleState } from '../core/module-state';
import { type ArchiveRecord, storageOf } from './archive-record';
import {
  deleteNativeArchiveFile,
  isNativeArchiveStoreAvailable,
  type StoredFile,
  statNativeArchiveFile,
} from './native-archive-store';
import { ownStorageError } from './own-storage-error';

const state = moduleState(() => ({ folder: undefined as Promise<FileSystemDirectoryHandle> | undefined }));

/** Opened once: a browser that refuses it refuses it for the rest of the run. */
export function archiveFolder(): Promise<FileSystemDirectoryHandle> {
  state.folder ??= openFolder();
  return state.folder;
}

async function openFolder(): Promise<FileSystemDirectoryHandle> {
  const root = await openPrivateRoot();
  return root.getDirectoryHandle('vusk-archives', { create: true });
}

/** Missing in old browsers and on pages without a secure connection, refused by some in private windows. */
async function openPrivateRoot(): Promise<FileSystemDirectoryHandle> {
  try {
    return await navigator.storage.getDirectory();
  } catch (cause) {
    throw ownStorageError(
      'ArchiveStorageMissingError',
      'Offline storage is unavailable here. On Android, update Android System WebView from the Play Store; on desktop, use a current Chromium-based browser.',
      cause,
    );
  }
}

export type FileOfRecord = Pick<ArchiveRecord, 'fileName' | 'storage'>;

/** A missing file fails with `NotFoundError`. */
export async function openPrivateFile(fileName: string): Promise<File> {
  const folder = await archiveFolder();
  return (await folder.getFileHandle(fileName)).getFile();
}

/** Null when the native store can't tell. */
export async function archiveFileSize(record: FileOfRecord): Promise<number | null> {
  if (storageOf(record) === 'native') return (await statNativeArchiveFile(record.fileName)).size;
  return (await openPrivateFile(record.fileName)).size;
}

/** Afterwards there is no such file; fails when it may still be there. */
export async function deleteArchiveFile({ fileName, storage }: FileOfRecord): Promise<void> {
  if (storageOf({ storage }) === 'native') {
    if (await deleteNativeArchiveFile(fileName)) return;
    if (isNativeArchiveStoreAvailable() && !(await statNativeArchiveFile(fileName)).exists) return;
    throw new Error(`${fileName} could not be deleted`);
  }
  await (await archiveFolder()).removeEntry(fileName).catch((error) => {
    if (error.name !== 'NotFoundError') throw error;
  });
}

/** A file that can't be read counts as empty. */
export async function listPrivateArchiveFiles(): Promise<StoredFile[]> {
  const folder = await archiveFolder();
  const files: StoredFile[] = [];
  try {
    for await (const entry of folder.values()) {
      if (entry.kind === 'file') files.push({ name: entry.name, size: await sizeOf(entry as FileSystemFileHandle) });
    }
  } catch {
    return []; // the browser doesn't list its folders
  }
  return files;
}

async function sizeOf(handle: FileSystemFileHandle): Promise<number> {
  try {
    return (await handle.getFile()).size;
  } catch {
    return 0;
  }
}

export const opfsArchiveBytes = async (): Promise<number> =>
  (await listPrivateArchiveFiles()).reduce((total, { size }) => total + size, 0);
