/**
 * The archive of points of interest that every map shows. The shells keep a copy of their own, so that the points are
 * there offline. A browser reads the archive from the server. Without it there are just no points: failures go to the
 * console alone.
 */
import { archiveFolder } from '../../archives/archive-files';
import { mountedArchives, mountReader, mountRemoteArchive, openRecordReader } from '../../archives/archive-reader';
import { archiveFlagStore } from '../../archives/offline-stores';
import { moduleState } from '../../core/module-state';
import { keptPoiFile, readFile, readPoiFlag, storePoiFlags } from './poi-files';
import { choosePoiSource, isPmtilesUrl, type PoiSource } from './poi-source';
import { checkPoiArchiveUpdate, downloadPoiFile, promoteStagedPoiArchive } from './poi-update';

const remoteKey = 'quarl-pois-remote.pmtiles';
const shippedKey = 'quarl-pois-local.pmtiles';
const smallestCopy = 1024; // bytes, where the right size isn't known
const firstCheck = 15_000; // ms

export type PoiSources = { remoteUrl?: string; bundledUrl?: string; native?: boolean };

const state = moduleState(() => ({
  opening: undefined as Promise<string | null> | undefined,
  copying: undefined as Promise<void> | undefined,
}));

/** The address of its tiles for the renderer, or null when it can't be had. A failed attempt can be repeated. */
export function openPoiArchive({
  remoteUrl = '',
  bundledUrl = '',
  native = false,
}: PoiSources): Promise<string | null> {
  state.opening ??= (native ? openKeptCopy(remoteUrl, bundledUrl) : openOnServer(remoteUrl, bundledUrl)).catch(
    (error) => {
      console.warn(`[builtin-poi] ${native ? '' : 'remote archive '}unavailable:`, error.message);
      state.opening = undefined;
      return null;
    },
  );
  return state.opening;
}

async function openOnServer(remoteUrl: string, bundledUrl: string): Promise<string | null> {
  if (bundledUrl && (await isPmtilesUrl(bundledUrl))) {
    try {
      return await mountRemoteArchive(bundledUrl, shippedKey);
    } catch (error) {
      console.warn('[builtin-poi] local archive unusable:', (error as Error).message);
    }
  }
  return remoteUrl ? mountRemoteArchive(remoteUrl, remoteKey) : null;
}

async function openKeptCopy(remoteUrl: string, bundledUrl: string): Promise<string> {
  if (mountedArchives().has(keptPoiFile)) return `pmtiles://${keptPoiFile}`;
  const folder = await archiveFolder();
  await promoteStagedPoiArchive(folder).catch((error) =>
    console.warn('[builtin-poi] could not switch to the updated archive:', error.message),
  );
  const knownSize = await readPoiFlag('builtin_poi_bytes');
  let copy = typeof knownSize === 'number' ? await readCachedPoiCopy(folder, knownSize) : null;
  let source: PoiSource | null = null;
  if (!copy) {
    source = await choosePoiSource(bundledUrl, remoteUrl);
    copy = source && (await readCachedPoiCopy(folder, source.size));
    if (copy && source?.size) await storePoiFlags({ builtin_poi_bytes: source.size });
  }
  if (copy && (await mountCopy(folder))) {
    const { size } = copy;
    setTimeout(() => void checkPoiArchiveUpdate(folder, remoteUrl, size), firstCheck);
    return `pmtiles://${keptPoiFile}`;
  }
  if (!remoteUrl) throw new Error('no POI archive available');
  const url = await mountRemoteArchive(remoteUrl, remoteKey);
  source ??= await choosePoiSource(bundledUrl, remoteUrl);
  if (source) void cachePoiCopy(folder, source);
  return url;
}

/** False when the copy can't be read: it is deleted. */
async function mountCopy(folder: FileSystemDirectoryHandle): Promise<boolean> {
  try {
    const record = { fileName: keptPoiFile };
    const pmtiles = await openRecordReader(record);
    await pmtiles.getHeader();
    mountReader(keptPoiFile, { record, pmtiles });
    return true;
  } catch (error) {
    console.warn('[builtin-poi] cached archive unreadable, discarding:', (error as Error).message);
    await folder.removeEntry(keptPoiFile).catch(() => {}); // the next copy replaces it
    await archiveFlagStore.removeItem('builtin_poi_bytes').catch(() => {}); // its size won't match
    return false;
  }
}

/** Null when it is missing or incomplete. It stays until a new copy takes its place. */
export async function readCachedPoiCopy(
  folder: FileSystemDirectoryHandle,
  expectedSize: number | null,
): Promise<File | null> {
  const file = await readFile(folder, keptPoiFile);
  if (!file) return null;
  if (expectedSize === null ? file.size >= smallestCopy : file.size === expectedSize) return file;
  console.warn(`[builtin-poi] discarding partial copy: ${file.size} of ${expectedSize ?? smallestCopy} bytes`);
  return null;
}

/** For the next start. */
export function cachePoiCopy(folder: FileSystemDirectoryHandle, { url, size }: PoiSource): Promise<void> {
  state.copying ??= (async () => {
    const copy = await downloadPoiFile(folder, keptPoiFile, url, { size, title: 'POI archive' });
    await storePoiFlags({
      builtin_poi_bytes: copy.size,
      builtin_poi_etag: copy.etag,
      builtin_poi_checked_at: Date.now(),
    });
    console.log(`[builtin-poi] cached ${copy.size} bytes for offline use`);
  })().catch((error) => {
    console.warn('[builtin-poi] offline cache failed:', error.message);
    state.copying = undefined;
  });
  return state.copying;
}
