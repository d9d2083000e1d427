/**
 * In a native shell, files leave the app through a share sheet, which needs them on the disk. They are written into a
 * folder of their own, from which old ones are removed at a later start.
 */
import { encodeBase64 } from './base64';
import { host } from './host';
import type { FilesPlugin, FolderEntry } from './host-plugins';
import { moduleState } from './module-state';

type Folder = { directory: 'EXTERNAL' | 'CACHE'; path: string };

const cacheRoot: Folder = { directory: 'CACHE', path: '' };
const hour = 3_600_000;
const mebibyte = 1_048_576;
/** What crosses the bridge at a time. */
const chunkSize = 3 * mebibyte;

const state = moduleState(() => ({ folder: undefined as Promise<Folder | null> | undefined }));

export const canUseExportsFolder = (): boolean => host().files !== undefined;

async function findFolder(): Promise<Folder | null> {
  const { files } = host();
  if (!files) return null;
  for (const directory of ['EXTERNAL', 'CACHE'] as const) {
    const folder = { directory, path: 'Exports' };
    await files.mkdir({ ...folder, recursive: true }).catch(() => {}); // it is there already, or can't be listed either
    if (await files.readdir(folder).catch(() => null)) return folder;
  }
  return null;
}

/** The same one for the life of the page. */
export function prepareExportsFolder(): Promise<Folder | null> {
  state.folder ??= findFolder();
  return state.folder;
}

const resolveExportsFolder = async (): Promise<Folder> => (await prepareExportsFolder()) ?? cacheRoot;

const pathIn = ({ path }: Folder, name: string): string => (path ? `${path}/${name}` : name);

const readBlobAsBase64 = async (blob: Blob): Promise<string> => {
  const buffer = await blob.arrayBuffer().catch((cause) => {
    throw new Error('file read failed', { cause });
  });
  return encodeBase64(new Uint8Array(buffer));
};

/** Returns the file's address. */
export async function writeExportFile(files: FilesPlugin, blob: Blob, fileName: string): Promise<string> {
  const folder = await resolveExportsFolder();
  const file = { directory: folder.directory, path: pathIn(folder, fileName) };
  const { uri } = await files.writeFile({ ...file, data: await readBlobAsBase64(blob.slice(0, chunkSize)) });
  for (let start = chunkSize; start < blob.size; start += chunkSize) {
    await files.appendFile({ ...file, data: await readBlobAsBase64(blob.slice(start, start + chunkSize)) });
  }
  return uri;
}

// Removing old files

const isExportFileName = (name: string): boolean => /\.(gpx|kml|geojson|json|csv|pdf|pmtiles|mbtiles)$/i.test(name);

const sizeOf = ({ size }: FolderEntry): number => (Number.isFinite(size) ? Number(size) : 0);
const isFile = ({ type }: FolderEntry): boolean => type !== 'directory';

export type Retention = { minAgeMs?: number; maxAgeMs?: number; maxTotalBytes?: number };

/** Old files go, and of the others the oldest while all are too large together. New ones may still be read by others. */
export function selectExportsToDelete(
  entries: readonly FolderEntry[],
  now: number,
  { minAgeMs = 6 * hour, maxAgeMs = 7 * 24 * hour, maxTotalBytes = 256 * mebibyte }: Retention = {},
): string[] {
  const files = entries
    .filter((entry) => isFile(entry) && isExportFileName(entry.name))
    .map((entry) => {
      const mtime = Number(entry.mtime) > 0 ? Number(entry.mtime) : null;
      return { name: entry.name, size: sizeOf(entry), mtime, age: mtime === null ? null : now - mtime };
    })
    .sort(
      (a, b) =>
        (a.mtime ?? Number.POSITIVE_INFINITY) - (b.mtime ?? Number.POSITIVE_INFINITY) || (a.name < b.name ? -1 : 1),
    );
  const old = files.filter(({ age }) => age !== null && age >= minAgeMs && age > maxAgeMs);
  const kept = files.filter((file) => !old.includes(file));
  let total = kept.reduce((sum, { size }) => sum + size, 0);
  const surplus = kept.filter(({ age, size }) => {
    if (total <= maxTotalBytes || (age !== null && age < minAgeMs)) return false;
    total -= size;
    return true;
  });
  return [...old, ...surplus].map(({ name }) => name);
}

/** Empty where there is no such folder. */
async function listFolder(folder: Folder | null): Promise<FolderEntry[]> {
  const listing =
    folder &&
    (await host()
      .files?.readdir(folder)
      .catch(() => null));
  return listing?.files ?? [];
}

async function deleteExportFiles(names: readonly string[], folder: Folder): Promise<number> {
  let deleted = 0;
  for (const name of names) {
    const file = { directory: folder.directory, path: pathIn(folder, name) };
    await host()
      .files?.deleteFile(file)
      .then(
        () => deleted++,
        () => {}, // the next start tries again
      );
  }
  return deleted;
}

async function cleanFolder(folder: Folder | null, options?: Retention): Promise<{ deleted: number; bytes: number }> {
  const entries = await listFolder(folder);
  const names = selectExportsToDelete(entries, Date.now(), options);
  if (!folder || names.length === 0) return { deleted: 0, bytes: 0 };
  const bytes = entries.filter(({ name }) => names.includes(name)).reduce((sum, entry) => sum + sizeOf(entry), 0);
  return { deleted: await deleteExportFiles(names, folder), bytes };
}

/** Also from the root of the cache, where older versions wrote the files. */
export async function sweepNativeStorage(options?: Retention) {
  const [{ deleted, bytes }, legacy] = await Promise.all([
    prepareExportsFolder().then((folder) => cleanFolder(folder, options)),
    cleanFolder(cacheRoot, options),
  ]);
  return { deleted, bytes, legacy: legacy.deleted };
}

export async function exportsFolderSize(): Promise<number> {
  const entries = await listFolder(await prepareExportsFolder());
  return entries.filter(isFile).reduce((sum, entry) => sum + sizeOf(entry), 0);
}

export async function deleteAllExports(): Promise<number> {
  if (!canUseExportsFolder()) return 0;
  const folder = await resolveExportsFolder();
  const files = (await listFolder(folder)).filter((entry) => isFile(entry) && isExportFileName(entry.name));
  return deleteExportFiles(
    files.map(({ name }) => name),
    folder,
  );
}
