/** What browsers can do with private files, and the types of pages don't know. */

/** A file that a worker writes without waiting. Only workers have it. */
export type AccessHandle = {
  truncate(size: number): void;
  write(bytes: Uint8Array, options?: { at: number }): number;
  flush(): void;
  close(): void;
};

/** Fails while another worker has the file open. */
export const openAccessHandle = (file: FileSystemFileHandle): Promise<AccessHandle> =>
  (file as FileSystemFileHandle & { createSyncAccessHandle(): Promise<AccessHandle> }).createSyncAccessHandle();

type MovableFile = FileSystemFileHandle & { move(folder: FileSystemDirectoryHandle, name: string): Promise<void> };

/** Missing in older browsers. */
export const canRenameFiles = (): boolean => 'move' in FileSystemFileHandle.prototype;

/** Replaces the file that has the name. WebKit wants to be told the folder, even when it stays the same. */
export const renameFile = (file: FileSystemFileHandle, folder: FileSystemDirectoryHandle, name: string) =>
  (file as MovableFile).move(folder, name);
