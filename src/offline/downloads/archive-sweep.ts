/**
 * Removes what interrupted work left behind, and lists whole maps again that have lost their record. Records and jobs are
 * read from the store each time, after the files were listed: a file whose archive was saved meanwhile has its record by
 * then. A failed read ends the sweep.
 */
import { archiveFolder, listPrivateArchiveFiles } from '../../archives/archive-files';
import { finishRemovals, listArchives, loadOfflineArchives } from '../../archives/archive-list';
import { type ArchiveStorage, storageOf } from '../../archives/archive-record';
import { listFoundArchive } from '../../archives/found-archive';
import { deleteNativeArchiveFile, listNativeArchiveFiles, type StoredFile } from '../../archives/native-archive-store';
import { guardedArchiveFiles } from '../../archives/new-archive';
import { downloadJobStore } from '../../archives/offline-stores';
import { recordError } from '../../core/error-log';
import { formatBytes } from '../../core/format-bytes';
import { DOWNLOAD_CACHE_PREFIX } from '../../core/tile-caches';
import { removeLeftDatabases } from '../mbtiles/left-databases';
import { poiFileNames } from './poi-files';

export type Reclaimed = { files: number; bytes: number };

/** What a browser's stream writes lies beside the file, under its name with this ending. */
const withoutStreamEnding = (name: string): string => name.replace(/\.crswap$/i, '');

const idOfFile = (name: string): string => name.replace(/\.(pmtiles|tmp)$/i, '');

/** `jobIds` are those of all downloads and of the files that someone is writing. */
export function findOrphanFiles(
  files: readonly Pick<StoredFile, 'name'>[],
  recordFileNames: Iterable<string>,
  jobIds: Iterable<string>,
): string[] {
  const keptNames = new Set([...recordFileNames, ...poiFileNames]);
  const ids = new Set(jobIds);
  const isKept = (name: string) => keptNames.has(name) || (/\.(pmtiles|tmp)$/i.test(name) && ids.has(idOfFile(name)));
  return files.map(({ name }) => name).filter((name) => !isKept(withoutStreamEnding(name)));
}

export async function sweepOrphanArchiveFiles(): Promise<Reclaimed> {
  await removeLeftDatabases().catch(() => {}); // the next sweep tries again
  const leaving = await finishRemovals();
  const privateFiles = await listPrivateArchiveFiles().catch(() => []);
  const nativeFiles = await listNativeArchiveFiles();
  const reclaimed = { files: 0, bytes: 0 };
  if (privateFiles.length + nativeFiles.length === 0) return reclaimed;

  const guarded = (await guardedArchiveFiles()).map(idOfFile);
  const ids = [...guarded, ...(await downloadJobStore.keys())];
  const records = await listArchives();

  const listed = new Set(records.map(({ fileName }) => fileName));
  let found = 0;

  /** An archive that was moved may have left its old file behind, under the same name. */
  const isLostMap = (storage: ArchiveStorage, fileName: string): Promise<boolean> | false =>
    /\.pmtiles$/i.test(fileName) &&
    !listed.has(fileName) &&
    !leaving.has(fileName) &&
    listFoundArchive({ fileName, storage });

  const removeOrphans = async (
    storage: ArchiveStorage,
    files: StoredFile[],
    remove: (name: string) => Promise<boolean>,
  ) => {
    const recordFiles = records.filter((record) => storageOf(record) === storage).map(({ fileName }) => fileName);
    const orphans = new Set(findOrphanFiles(files, recordFiles, ids));
    for (const { name, size } of files) {
      if (!orphans.has(name)) continue;
      try {
        if (await isLostMap(storage, name)) found++;
        else if (await remove(name)) {
          reclaimed.files++;
          reclaimed.bytes += size;
        }
      } catch (error) {
        recordError(error, 'sweep-archive-file', 'warn'); // a file that can't be read now may be a map
      }
    }
  };
  await removeOrphans('opfs', privateFiles, removePrivateFile);
  await removeOrphans('native', nativeFiles, deleteNativeArchiveFile);

  if (found > 0) await loadOfflineArchives();

  const { files, bytes } = reclaimed;
  if (files > 0) {
    console.log(
      `[archives] reclaimed ${files} orphaned archive file(s), ${formatBytes(bytes)} — left behind by downloads that were interrupted before their record was written.`,
    );
  }
  return reclaimed;
}

async function removePrivateFile(name: string): Promise<boolean> {
  try {
    await (await archiveFolder()).removeEntry(name);
    return true;
  } catch {
    return false; // the next sweep tries again
  }
}

/** Gives the number of deleted caches. */
export async function sweepOrphanDownloadCaches(): Promise<number> {
  const names = (await globalThis.caches?.keys().catch(() => [])) ?? [];
  const scratchNames = names.filter((name) => name.startsWith(DOWNLOAD_CACHE_PREFIX));
  if (scratchNames.length === 0) return 0;
  const ids = new Set(await downloadJobStore.keys());
  const orphans = scratchNames.filter((name) => !ids.has(name.slice(DOWNLOAD_CACHE_PREFIX.length)));
  const deleted = await Promise.all(orphans.map((name) => caches.delete(name)));
  return deleted.filter(Boolean).length;
}
