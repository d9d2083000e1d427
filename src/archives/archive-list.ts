/** The saved archives: their records, and the list that the screens and the map read. */
import { recordError } from '../core/error-log';
import { hook } from '../core/hook';
import { moduleState } from '../core/module-state';
import { tellOtherTabs } from './archive-changes';
import { deleteArchiveFile, type FileOfRecord, openPrivateFile } from './archive-files';
import { type ArchiveRecord, isArchiveRecord, storageOf } from './archive-record';
import { nativeArchiveHandle } from './native-archive-store';
import { archiveFlagStore, archiveStore } from './offline-stores';

const maxNameLength = 80;

const state = moduleState(() => ({ archives: [] as ArchiveRecord[], isReadable: true }));

/**
 * As last loaded by `loadOfflineArchives`. It is empty when the records could not be read: what deletes something asks
 * `listArchives`.
 */
export const offlineArchives = (): ArchiveRecord[] => state.archives;

/** What can be chosen as a map. Elevation works by itself. */
export const savedMaps = (): ArchiveRecord[] => state.archives.filter(({ kind }) => kind !== 'dem');

/** Tells maps of one name apart: the second "Ridge" is "Ridge (2)". Undefined when there is no such archive. */
export function archiveName(id: string): string | undefined {
  const taken = new Set<string>();
  for (const record of state.archives) {
    let name = record.name;
    for (let count = 2; taken.has(name); count++) name = `${record.name} (${count})`;
    if (record.id === id) return name;
    taken.add(name);
  }
}

/** False when the last loading failed: the maps are there, but not in the list. */
export const areArchivesReadable = (): boolean => state.isReadable;

/** Shows the loaded archives in the basemap picker and in the list of offline maps. */
export const renderOfflineArchives = hook((): void => {});

/** Whoever adds, renames, moves or removes an archive runs this afterwards. */
export async function loadOfflineArchives(): Promise<void> {
  try {
    state.archives = await listArchives();
    state.isReadable = true;
  } catch (error) {
    console.error('[archives] list failed', error);
    recordError(error, 'load-offline-archives');
    state.archives = [];
    state.isReadable = false;
  }
  renderOfflineArchives();
}

/** Oldest first. A damaged record is left out: the sweep lists its map again. */
export async function listArchives(): Promise<ArchiveRecord[]> {
  const archives: ArchiveRecord[] = [];
  await archiveStore.iterate<unknown, void>((record) => {
    if (isArchiveRecord(record)) archives.push(record);
  });
  return archives.sort((a, b) => a.importedAt - b.importedAt);
}

/** Null when there is no such archive. */
export async function findArchive(id: string): Promise<ArchiveRecord | null> {
  const record = await archiveStore.getItem(id);
  return isArchiveRecord(record) ? record : null;
}

export async function getArchive(id: string): Promise<ArchiveRecord> {
  const record = await findArchive(id);
  if (!record) throw new Error(`archive not found: ${id}`);
  return record;
}

/** An empty name keeps the old one. */
export async function renameArchive(id: string, name: string): Promise<ArchiveRecord | null> {
  const changed = await archiveStore.runStep(async (step) => {
    const record = await step.get(id);
    if (!isArchiveRecord(record)) return null;
    const renamed = { ...record, name: name.slice(0, maxNameLength) || record.name };
    await step.put(id, renamed);
    return renamed;
  });
  if (changed) tellOtherTabs();
  return changed;
}

const removalPrefix = 'removing:';

/**
 * False when there is no such archive. An open reader is the caller's to close: `forgetMountedArchive`. The archive is
 * gone with its record. A note stays until its file is gone too, so that the sweep finishes what a closed page began.
 */
export async function deleteArchive(id: string): Promise<boolean> {
  const record = await findArchive(id);
  if (!record) return false;
  const { fileName, storage } = record;
  await archiveFlagStore.setItem(removalPrefix + id, { fileName, storage });
  await archiveStore.removeItem(id);
  tellOtherTabs();
  await finishRemoval(id, record);
  return true;
}

/** False when the file may still be there. */
async function finishRemoval(id: string, file: FileOfRecord): Promise<boolean> {
  try {
    await deleteArchiveFile(file);
  } catch {
    return false; // the next sweep tries again
  }
  await archiveFlagStore.removeItem(removalPrefix + id);
  return true;
}

/** Gives the names of the files that could not be deleted yet. */
export async function finishRemovals(): Promise<Set<string>> {
  const left = new Set<string>();
  for (const key of await archiveFlagStore.keys()) {
    if (!key.startsWith(removalPrefix)) continue;
    const id = key.slice(removalPrefix.length);
    const file = await archiveFlagStore.getItem<FileOfRecord>(key);
    // With a record, the page was closed before the archive was gone.
    if (!file || (await findArchive(id))) await archiveFlagStore.removeItem(key);
    else if (!(await finishRemoval(id, file))) left.add(file.fileName);
  }
  return left;
}

/** The whole archive, to export it. */
export async function getArchiveFile(id: string): Promise<{ record: ArchiveRecord; file: File }> {
  const record = await getArchive(id);
  const { fileName } = record;
  const isNative = storageOf(record) === 'native';
  const file = await (isNative ? nativeArchiveHandle(fileName).getFile() : openPrivateFile(fileName));
  return { record, file };
}

export const totalArchiveBytes = async (): Promise<number> =>
  (await listArchives()).reduce((total, { size }) => total + (size || 0), 0);
