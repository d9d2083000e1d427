/** Moves archives from the browser's private storage to the device's, which no quota bounds. */
import { archiveFolder, openPrivateFile } from '../../archives/archive-files';
import { findArchive, getArchive, listArchives } from '../../archives/archive-list';
import { mountedArchives, mountReader, openRecordReader } from '../../archives/archive-reader';
import { type ArchiveRecord, isArchiveRecord, storageOf } from '../../archives/archive-record';
import type { Bytes } from '../../archives/join-bytes';
import {
  deleteNativeArchiveFile,
  isNativeArchiveStoreAvailable,
  nativeArchiveHandle,
  statNativeArchiveFile,
} from '../../archives/native-archive-store';
import { guardArchiveFile } from '../../archives/new-archive';
import { archiveStore } from '../../archives/offline-stores';
import { toStorageFullError } from '../../archives/storage-full-error';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';

/**
 * Only one slice is held in memory at a time: a file of 20 MiB goes over as 8, 8 and 4.
 */
const sliceSize = 8 * 1024 * 1024;

export type MoveProgress = { id: string; name: string; copied: number; total: number };
type OnProgress = (progress: MoveProgress) => void;

/**
 * Without a native store the list is empty, so the count is 0 and there is nothing to offer. A
 * record without a size counts as 0 bytes.
 */
export async function privateArchivesToMove(): Promise<{ count: number; bytes: number; records: ArchiveRecord[] }> {
  const archives = isNativeArchiveStoreAvailable() ? await listArchives() : [];
  const records = archives.filter((record) => storageOf(record) === 'opfs');
  return { count: records.length, bytes: records.reduce((total, { size }) => total + (size || 0), 0), records };
}

/** False when there is nothing to move. A failure leaves the archive where it was. */
export async function moveArchiveToNative(id: string, onProgress?: OnProgress, stop?: AbortSignal): Promise<boolean> {
  if (!isNativeArchiveStoreAvailable()) return false;
  return guardArchiveFile(`${id}.pmtiles`, async () => {
    // Looked up again by id, since a list made earlier may be out of date: an archive deleted or
    // moved since then gives false.
    const record = await findArchive(id);
    if (!record || storageOf(record) === 'native') return false;
    const { fileName } = record;
    // The private file stays until the copy is checked, the record changed and the reader
    // switched. Each earlier failure can therefore fall back on it.
    await copyToNative(record, await openPrivateFile(fileName), onProgress, stop);
    if (!(await setStorage(id, 'native'))) {
      await deleteNativeArchiveFile(fileName); // the archive was deleted meanwhile
      return false;
    }
    await switchReader(record);
    // By now the record and any mounted reader use the copy, so a failed removal doesn't undo the
    // move.
    await (await archiveFolder()).removeEntry(fileName).catch(() => {}); // it only takes up room
    return true;
  });
}

async function copyToNative(
  { id, name, fileName }: ArchiveRecord,
  file: File,
  onProgress?: OnProgress,
  stop?: AbortSignal,
) {
  const { size: total } = file;
  const stream = await nativeArchiveHandle(fileName).createWritable();
  try {
    for (let start = 0; start < total; start += sliceSize) {
      // Looked at before each slice, so a slice under way is still written. After the last one, a
      // stop no longer holds up this archive.
      stop?.throwIfAborted();
      const copied = Math.min(start + sliceSize, total);
      const slice: Bytes = new Uint8Array(await file.slice(start, copied).arrayBuffer());
      await stream.write(slice);
      onProgress?.({ id, name, copied, total });
    }
    await stream.close();
  } catch (error) {
    // Gives up the unfinished copy before the error goes on, for a stop as well as for a failed
    // write.
    await stream.abort();
    throw await toStorageFullError(error);
  }
  // Closing without an error isn't taken as proof: the size is asked for again. A size of null
  // never equals `total`, so a copy that can't be measured is deleted too.
  const { size } = await statNativeArchiveFile(fileName);
  if (size === total) return;
  await deleteNativeArchiveFile(fileName);
  throw new Error(
    `Copy of "${name}" came out ${size === null ? 'unmeasurable' : formatBytes(size)} instead of ${formatBytes(total)} — left where it was.`,
  );
}

/** False when there is no such archive any more. It may have been renamed during the copying. */
const setStorage = (id: string, storage: 'native' | 'opfs'): Promise<boolean> =>
  archiveStore.runStep(async (step) => {
    // Read and written in one step, and only `storage` is changed, so a new name given during the
    // copying is kept.
    const record = await step.get(id);
    if (!isArchiveRecord(record)) return false;
    await step.put(id, { ...record, storage });
    return true;
  });

/** The map goes on drawing from the new place. */
async function switchReader({ id, name, fileName }: ArchiveRecord): Promise<void> {
  if (!mountedArchives().has(id)) return;
  try {
    // Fetched anew, because the record passed in still names the private storage.
    const record = await getArchive(id);
    const pmtiles = await openRecordReader(record);
    // Makes the new reader really read before it replaces the mounted one. If this throws, the map
    // keeps the old reader, whose file is still there.
    await pmtiles.getHeader();
    mountReader(id, { record, pmtiles });
  } catch (error) {
    // The record goes back first, so that it doesn't point to a copy that is already deleted.
    await setStorage(id, 'opfs');
    await deleteNativeArchiveFile(fileName);
    throw new Error(
      `"${name}" is in use and could not be switched over — left where it was. Switch to another map and try again. (${errorText(error)})`,
      { cause: error },
    );
  }
}

export type MoveSummary = { moved: number; bytes: number; failed: { name: string; error: string }[] };

/** The largest first, since they free the most. `stop` leaves the one under way, and the next, where they are. */
export async function moveAllArchivesToNative(onProgress?: OnProgress, stop?: AbortSignal): Promise<MoveSummary> {
  const { records } = await privateArchivesToMove();
  const summary: MoveSummary = { moved: 0, bytes: 0, failed: [] };
  for (const { id, name, size } of records.sort((a, b) => (b.size || 0) - (a.size || 0))) {
    if (stop?.aborted) break;
    try {
      // False is neither a move nor a failure, so such an archive appears nowhere in the summary.
      if (!(await moveArchiveToNative(id, onProgress, stop))) continue;
      summary.moved++;
      summary.bytes += size || 0;
    } catch (error) {
      // An error after a stop is put down to the stop and not listed: with three archives and a
      // stop during the second, the summary has `moved` 1 and an empty `failed`. Without a stop,
      // one failure doesn't keep the rest from being tried.
      if (stop?.aborted) break;
      console.warn('[archives] could not migrate', `"${name}"`, error);
      summary.failed.push({ name, error: errorText(error) });
    }
  }
  return summary;
}
