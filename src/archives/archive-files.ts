/** Where the files of archives are: in the Android shell's store, else in a private folder of the browser. */
import { recordError } from '../core/error-log';
import { moduleState } from '../core/module-state';
import { canRenameFiles } from '../core/storage/private-file';
import { type ArchiveRecord, type ArchiveStorage, storageOf } from './archive-record';
import { GatheredStream, type StorageSink } from './gathered-stream';
import type { Bytes } from './join-bytes';
import {
  type ArchiveFileHandle,
  deleteNativeArchiveFile,
  isNativeArchiveStoreAvailable,
  nativeArchiveHandle,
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

export const preferredStorage = (): ArchiveStorage => (isNativeArchiveStoreAvailable() ? 'native' : 'opfs');

export async function createArchiveFile(
  fileName: string,
): Promise<{ handle: ArchiveFileHandle; storage: ArchiveStorage }> {
  if (preferredStorage() === 'native') {
    try {
      return { handle: nativeArchiveHandle(fileName), storage: 'native' };
    } catch (error) {
      recordError(error, 'native-archive-store-unavailable', 'warn');
    }
  }
  return { handle: await createPrivateFile(fileName), storage: 'opfs' };
}

export async function createPrivateFile(fileName: string): Promise<ArchiveFileHandle> {
  const folder = await archiveFolder();
  const handle = await folder.getFileHandle(fileName, { create: true });
  return {
    getFile: () => handle.getFile(),
    async createWritable() {
      const sink = await openWriter(folder, fileName).catch((error) => openPageStream(handle, error));
      let lastWrite = Promise.resolve();
      return new GatheredStream({
        // One run is on its way to the disk while the next one comes together.
        write(position, data) {
          const writeBefore = lastWrite;
          lastWrite = sink.write(position, data);
          lastWrite.catch(() => {}); // told by the next call
          return writeBefore;
        },
        async close() {
          await lastWrite;
          await sink.close();
        },
        abort: () => sink.abort(),
      });
    },
  };
}

/** Writes what arrives, and gives the number of bytes. `look` can refuse a part; a failure leaves the file as it was. */
export async function fillFile(
  file: ArchiveFileHandle,
  content: ReadableStream<Uint8Array>,
  look?: (part: Bytes, position: number) => void,
): Promise<number> {
  const stream = await file.createWritable();
  const reader = content.getReader();
  let length = 0;
  try {
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      const bytes = part.value as Bytes;
      look?.(bytes, length);
      length += bytes.length;
      await stream.write(bytes);
    }
    await stream.close();
    return length;
  } catch (error) {
    reader.cancel().catch(() => {}); // a download must not go on
    await stream.abort();
    throw error;
  }
}

async function openWriter(folder: FileSystemDirectoryHandle, fileName: string): Promise<StorageSink> {
  if (!canRenameFiles()) throw new Error('this browser cannot rename private files');
  const { openPrivateFileWriter } = await import('./private-file-writer');
  return openPrivateFileWriter(folder, fileName);
}

/** Where it is missing, the reason why it was needed is the one to tell of. */
async function openPageStream(handle: FileSystemFileHandle, reason: unknown): Promise<StorageSink> {
  if (!('createWritable' in handle)) throw reason;
  const stream = await handle.createWritable();
  return {
    write: (position, data) => stream.write({ type: 'write', position, data }),
    close: () => stream.close(),
    abort: () => stream.abort(),
  };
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
