/** A private file that a worker writes without waiting. Missing in the types of pages, where it isn't there. */
export type AccessHandle = {
  truncate(size: number): void;
  write(bytes: Uint8Array, options?: { at: number }): number;
  flush(): void;
  close(): void;
};

/** Fails while another worker has the file open. */
export const openAccessHandle = (file: FileSystemFileHandle): Promise<AccessHandle> =>
  (file as FileSystemFileHandle & { createSyncAccessHandle(): Promise<AccessHandle> }).createSyncAccessHandle();
