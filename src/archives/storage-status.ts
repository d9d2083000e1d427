/** How much room there is for offline maps. */
import { nativeDiskSpace } from './native-archive-store';

export type StorageStatus = {
  /** In bytes; null when unknown. */
  free: number | null;
  total: number | null;
  used: number | null;
  /** The device's disk, or the browser's quota. */
  limit: 'disk' | 'quota';
};

/** In bytes; null what the browser doesn't tell. */
export async function browserStorageEstimate() {
  const { quota = null, usage = null } = await readEstimate();
  const free = quota === null || usage === null ? null : Math.max(0, quota - usage);
  return { quota, usage, free };
}

async function readEstimate(): Promise<StorageEstimate> {
  try {
    return (await navigator.storage?.estimate?.()) ?? {};
  } catch {
    return {}; // as if the browser had no estimate
  }
}

export async function storageStatus(): Promise<StorageStatus> {
  const { free, total } = await nativeDiskSpace();
  if (free !== null) return { free, total, used: total === null ? null : total - free, limit: 'disk' };
  const estimate = await browserStorageEstimate();
  return { free: estimate.free, total: estimate.quota, used: estimate.usage, limit: 'quota' };
}

/**
 * Asks the browser to keep the app's data when the device runs out of space. Nothing may wait for it: some browsers ask
 * the user, who needn't answer.
 */
export async function requestPersistentStorage(): Promise<'granted' | 'refused' | 'unknown'> {
  try {
    const { storage } = navigator;
    if (!storage?.persist) return 'unknown';
    return (await storage.persisted()) || (await storage.persist()) ? 'granted' : 'refused';
  } catch {
    return 'unknown'; // Stored data is then only less safe from the browser's own clean-up.
  }
}
