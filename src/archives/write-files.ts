/** Writes files of archives, into the store that `archive-files.ts` reads from. */
import { recordError } from '../core/error-log';
import { canRenameFiles } from '../core/storage/private-file';
import { archiveFolder } from './archive-files';
import type { ArchiveStorage } from './archive-record';
import { GatheredStream, type StorageSink } from './gathered-stream';
import type { Bytes } from './join-bytes';
import { type ArchiveFileHandle, isNativeArchiveStoreAvailable, nativeArchiveHandle } from './native-archive-store';

export async function createArchiveFile(
  fileName: string,
): Promise<{ handle: ArchiveFileHandle; storage: ArchiveStorage }> {
  if (isNativeArchiveStoreAvailable()) {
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
