/** Writes one private file. Only a worker has the browser's fast way to do it. */
import { expose } from 'comlink';
import { moduleState } from '../core/module-state';
import { type AccessHandle, openAccessHandle } from '../core/storage/private-file';
import type { Bytes } from './join-bytes';

const state = moduleState(() => ({ file: undefined as AccessHandle | undefined }));

const worker = {
  /** Fails while another worker has the file open. It is found by its name, since WebKit sends no file to a worker. */
  async open(folderName: string, fileName: string): Promise<void> {
    const root = await navigator.storage.getDirectory();
    const folder = await root.getDirectoryHandle(folderName);
    const file = await openAccessHandle(await folder.getFileHandle(fileName));
    file.truncate(0); // what a closed page left
    state.file = file;
  },
  write(position: number, bytes: Bytes): void {
    const written = state.file?.write(bytes, { at: position });
    if (written !== bytes.length) throw new DOMException('The storage is full.', 'QuotaExceededError');
  },
  close(): void {
    const { file } = state;
    state.file = undefined;
    try {
      file?.flush();
    } finally {
      file?.close(); // else nobody could open or remove the file
    }
  },
};

export type PrivateFileWorker = typeof worker;

expose(worker);
