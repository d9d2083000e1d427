/**
 * The Android shell's own store of archive files, bounded by the device's disk and not by the browser's quota. It is
 * used through the shell's plugin, and read over a local HTTP route as well. Questions about the store never fail: where
 * it can't answer, the answer is empty.
 */

import { errorText } from '../core/error-text';
import { host } from '../core/host';
import type { ArchiveFilesPlugin } from '../core/host-plugins';
import { moduleState } from '../core/module-state';
import type { GatheredStream } from './gathered-stream';

export type NativeArchiveStoreInfo = {
  available: boolean;
  reason?: string;
  route?: string;
  freeBytes?: number;
  totalBytes?: number;
};

export type StoredFile = { name: string; size: number };

/** A file for an archive, in whichever storage. */
export type ArchiveFileHandle = {
  /** Starts with an empty file, which takes the old one's place when the stream is closed. */
  createWritable(): Promise<GatheredStream>;
  getFile(): Promise<File>;
};

const fileReadLimit = 10 * 60_000; // ms; a whole archive from the device's disk

const state = moduleState(() => ({
  info: { available: false, reason: 'not probed' } as NativeArchiveStoreInfo,
  probe: undefined as Promise<NativeArchiveStoreInfo> | undefined,
}));

/** Asks the shell once per run. Until then, the store counts as unavailable. */
export function probeNativeArchives(): Promise<NativeArchiveStoreInfo> {
  state.probe ??= askStore().then((info) => {
    state.info = info;
    return info;
  });
  return state.probe;
}

async function askStore(): Promise<NativeArchiveStoreInfo> {
  if (host().kind !== 'android') return { available: false, reason: 'not android' };
  const plugin = host().archiveFiles;
  if (!plugin) return { available: false, reason: 'unavailable' };
  try {
    const info = await plugin.info();
    if (!info.available) return { available: false, reason: info.reason || 'unavailable' };
    await plugin.releaseHandles().catch(() => {}); // they only hold memory of the shell
    return { ...info, available: true };
  } catch (error) {
    return { available: false, reason: errorText(error) };
  }
}

export const isNativeArchiveStoreAvailable = (): boolean => state.info.available;

export const nativeArchiveStoreInfo = (): NativeArchiveStoreInfo => ({ ...state.info });

/** `otherwise` is the answer of a store that isn't there or fails. */
async function ask<Answer>(question: (plugin: ArchiveFilesPlugin) => Promise<Answer>, otherwise: Answer) {
  const plugin = host().archiveFiles;
  if (!plugin || !isNativeArchiveStoreAvailable()) return otherwise;
  try {
    return await question(plugin);
  } catch {
    return otherwise;
  }
}

const byteCount = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : null;

export const nativeDiskSpace = (): Promise<{ free: number | null; total: number | null }> =>
  ask(
    async (plugin) => {
      const { freeBytes, totalBytes } = await plugin.info();
      return { free: byteCount(freeBytes), total: byteCount(totalBytes) };
    },
    { free: null, total: null },
  );

export const listNativeArchiveFiles = (): Promise<StoredFile[]> =>
  ask(async (plugin) => {
    const { files } = await plugin.list();
    return files.map(({ name, size }) => ({ name, size: byteCount(size) ?? 0 }));
  }, []);

export const nativeArchiveBytes = async (): Promise<number> =>
  (await listNativeArchiveFiles()).reduce((total, { size }) => total + size, 0);

/** Tells whether the store confirms it. */
export const deleteNativeArchiveFile = (name: string): Promise<boolean> =>
  ask(async (plugin) => (await plugin.delete({ name })).deleted === true, false);

export const statNativeArchiveFile = (name: string): Promise<{ exists: boolean; size: number | null }> =>
  ask(
    async (plugin) => {
      const { exists, size } = await plugin.stat({ name });
      return { exists: exists === true, size: byteCount(size) };
    },
    { exists: false, size: null },
  );

export const nativeArchiveUrl = (name: string): string =>
  (state.info.route || '/__quarlfs/') + encodeURIComponent(name);

export function nativeArchiveHandle(name: string): ArchiveFileHandle & { name: string; url: string } {
  const plugin = host().archiveFiles;
  if (!plugin || !isNativeArchiveStoreAvailable()) throw new Error('native archive storage is unavailable');
  const url = nativeArchiveUrl(name);
  return {
    name,
    url,
    async createWritable() {
      const { openNativeStream } = await import('./native-archive-writer');
      return openNativeStream(plugin, name);
    },
    async getFile() {
      const response = await fetch(url, { signal: AbortSignal.timeout(fileReadLimit) });
      if (!response.ok) throw new Error(`archive ${name} unreadable (${response.status})`);
      return new File([await response.blob()], name, { type: 'application/octet-stream' });
    },
  };
}
