/** Keeps the copy of the points of interest up to date: an update is fetched in the background for the next start. */

import { guardArchiveFile } from '../../archives/new-archive';
import { createPrivateFile, fillFile } from '../../archives/write-files';
import { moduleState } from '../../core/module-state';
import { canRenameFiles, renameFile } from '../../core/storage/private-file';
import { keptPoiFile, readFile, readPoiFlag, stagedPoiFile, storePoiFlags } from './poi-files';
import { type ArchiveVersion, mayDownloadInBackground, remoteArchiveInfo, sameArchiveVersion } from './poi-source';

const checkInterval = 6 * 60 * 60_000; // ms
const downloadLimit = 60 * 60_000; // ms

const state = moduleState(() => ({ checking: undefined as Promise<void> | undefined }));

export function checkPoiArchiveUpdate(
  folder: FileSystemDirectoryHandle,
  remoteUrl: string,
  currentSize: number,
): Promise<void> {
  if (!remoteUrl) return Promise.resolve();
  state.checking ??= updateCopy(folder, remoteUrl, currentSize)
    .catch((error) => console.warn('[builtin-poi] update check failed:', error.message))
    .finally(() => {
      state.checking = undefined;
    });
  return state.checking;
}

async function updateCopy(folder: FileSystemDirectoryHandle, remoteUrl: string, currentSize: number): Promise<void> {
  const checkedAt = await readPoiFlag('builtin_poi_checked_at');
  if (typeof checkedAt === 'number' && Date.now() - checkedAt < checkInterval) return;
  if (!mayDownloadInBackground()) return;
  const remote = await remoteArchiveInfo(remoteUrl);
  if (!remote) return;
  const etag = (await readPoiFlag('builtin_poi_etag')) as string | null;
  if (sameArchiveVersion({ size: currentSize, etag }, remote)) {
    await storePoiFlags({
      ...(!etag && remote.etag && { builtin_poi_etag: remote.etag }),
      builtin_poi_checked_at: Date.now(),
    });
    return;
  }
  const update = await downloadPoiFile(folder, stagedPoiFile, remoteUrl, {
    size: remote.size,
    title: 'updated POI archive',
    cache: 'no-store',
  });
  await storePoiFlags({
    builtin_poi_next_etag: update.etag ?? remote.etag,
    builtin_poi_next_bytes: update.size,
    builtin_poi_checked_at: Date.now(),
  });
  console.log(`[builtin-poi] downloaded the updated archive (${update.size} bytes); it is used from the next launch`);
}

/** A file that came in part is deleted. `title` is for the message. */
export const downloadPoiFile = (
  folder: FileSystemDirectoryHandle,
  name: string,
  url: string,
  { size, title, cache }: { size: number | null; title: string; cache?: RequestCache },
): Promise<ArchiveVersion & { size: number }> =>
  guardArchiveFile(name, async () => {
    const response = await fetch(url, { cache, signal: AbortSignal.timeout(downloadLimit) });
    if (!response.ok || !response.body) throw new Error(`POI archive unavailable (${response.status})`);
    try {
      const received = await fillFile(await createPrivateFile(name), response.body);
      if (size !== null && received !== size) throw new Error(`${title} truncated (${received} of ${size} bytes)`);
      return { size: received, etag: response.headers.get('etag') };
    } catch (error) {
      await folder.removeEntry(name).catch(() => {}); // its size will not match
      throw error;
    }
  });

/** Before the copy is opened: an update that is complete takes its place. */
export async function promoteStagedPoiArchive(folder: FileSystemDirectoryHandle): Promise<void> {
  const size = await readPoiFlag('builtin_poi_next_bytes');
  if (typeof size !== 'number') return;
  const staged = await readFile(folder, stagedPoiFile);
  const etag = (await readPoiFlag('builtin_poi_next_etag')) as string | null;
  await storePoiFlags({ builtin_poi_next_bytes: null, builtin_poi_next_etag: null });
  if (!staged) return;
  // It may also be the page of a network that wants a sign-in.
  if (staged.size !== size || (await staged.slice(0, 7).text()) !== 'PMTiles') {
    return folder.removeEntry(stagedPoiFile);
  }
  await takePlaceOfCopy(folder, staged);
  await storePoiFlags({ builtin_poi_bytes: size, builtin_poi_etag: etag });
  console.log(`[builtin-poi] now using the updated archive (${size} bytes)`);
}

async function takePlaceOfCopy(folder: FileSystemDirectoryHandle, staged: File): Promise<void> {
  if (canRenameFiles()) return renameFile(await folder.getFileHandle(stagedPoiFile), folder, keptPoiFile);
  await fillFile(await createPrivateFile(keptPoiFile), staged.stream());
  await folder.removeEntry(stagedPoiFile);
}
