/** The app's own copy of the points of interest, its update that waits for the next start, and what is noted of both. */
import { archiveFlagStore } from '../../archives/offline-stores';

export const keptPoiFile = 'quarl-pois-builtin.pmtiles';
export const stagedPoiFile = 'quarl-pois-builtin-next.pmtiles';

export const poiFileNames = [keptPoiFile, stagedPoiFile];

/** Null when it is missing. */
export const readFile = (folder: FileSystemDirectoryHandle, name: string): Promise<File | null> =>
  folder.getFileHandle(name).then(
    (handle) => handle.getFile(),
    () => null,
  );

type PoiFlag =
  | 'builtin_poi_bytes'
  | 'builtin_poi_etag'
  | 'builtin_poi_next_bytes'
  | 'builtin_poi_next_etag'
  | 'builtin_poi_checked_at';

// A note that can't be read or stored only costs another look at the server.

export const readPoiFlag = (flag: PoiFlag): Promise<unknown> => archiveFlagStore.getItem(flag).catch(() => null);

/** Null removes a note. */
export async function storePoiFlags(flags: Partial<Record<PoiFlag, string | number | null>>): Promise<void> {
  for (const [flag, value] of Object.entries(flags)) {
    await (value === null ? archiveFlagStore.removeItem(flag) : archiveFlagStore.setItem(flag, value)).catch(() => {});
  }
}
