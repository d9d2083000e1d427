/** Archives of a map area: made from its tiles, and downloaded straight while the user waits. */

import { archiveFileSize } from '../../archives/archive-files';
import {
  type ArchiveBounds,
  type ArchiveKind,
  type ArchiveMetadata,
  type ArchiveRecord,
  completionOf,
  tileTypeNameOf,
} from '../../archives/archive-record';
import { type ArchiveFile, saveNewArchive } from '../../archives/new-archive';
import { ownStorageError } from '../../archives/own-storage-error';
import { type PmtilesProgress, type TileResult, writePmtilesArchive } from '../../archives/pmtiles-writer';
import { planTiles, type TilePlanEntry } from '../../archives/tile-maths';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';
import { makeRandomId } from '../../core/random-id';
import { requestTile } from './tile-request';

/**
 * What the writer needs to know of an area besides its tiles. The `id` becomes that of the saved
 * archive.
 */
export type AreaDescription = {
  id: string;
  name: string;
  bounds: ArchiveBounds;
  minZoom: number;
  maxZoom: number;
  /** The PMTiles code: 1 for vector tiles, 2 to 5 for images. */
  tileType: number;
  /** 1 for none, 2 for gzip: the tiles are stored as they come. */
  tileCompression: number;
  extraMetadata?: ArchiveMetadata | null;
  attribution: string;
  kind: ArchiveKind;
  /** The basemap that is saved. */
  sourceKey?: string | null;
};

export const defaultAreaName = (id: string): string => `Custom area ${id.slice(0, 6)}`;

/** `tileSource` gives every planned tile, without data those that could not be had. */
export function saveAreaArchive(
  { id, bounds, sourceKey, extraMetadata, tileCompression, ...area }: AreaDescription,
  planned: number,
  tileSource: AsyncIterable<TileResult>,
  onProgress: (progress: PmtilesProgress) => void,
): Promise<ArchiveRecord> {
  const { minLat, minLon, maxLat, maxLon } = bounds;
  // The middle zoom, rounded down: 0 to 3 gives 1.
  const center = { zoom: Math.floor((area.minZoom + area.maxZoom) / 2) };
  return saveNewArchive(id, async (file) => {
    const options = { ...area, bounds, center, tileCompression, extraMetadata, tileSource, onProgress };
    // The writer pulls the tiles from `tileSource`, so they are fetched or read at the pace at
    // which it takes them.
    const { written, dropped, unique, totalSize } = await writePmtilesArchive(file.handle, options);
    // Thrown inside the callback, before a record is returned, so an archive without a single tile
    // isn't saved. A partly filled one goes on and carries its gaps in the counts.
    if (written === 0) throw new Error('No tiles downloaded — check your connection and try again');
    await refuseIncompleteFile(file, totalSize);
    const counts = { planned, written, dropped, unique, ...completionOf(planned, written) };
    // A null or empty `sourceKey` adds no field at all.
    const sourceMeta = { downloaded: true, ...(sourceKey && { sourceKey }), ...counts };
    const tileTypeName = tileTypeNameOf(area.tileType);
    const { name, minZoom, maxZoom, tileType, attribution, kind } = area;
    const tiles = { minZoom, maxZoom, minLat, minLon, maxLat, maxLon, tileType, tileTypeName };
    return { name, size: totalSize, ...tiles, attribution, kind, sourceMeta, bundled: false };
  });
}

async function refuseIncompleteFile(file: ArchiveFile, expected: number): Promise<void> {
  const size = await archiveFileSize(file).catch(() => null);
  // A size that can't be read proves nothing, so the archive passes; only a known size that
  // differs is refused.
  if (size === null || size === expected) return;
  throw ownStorageError(
    'ArchiveTruncatedError',
    `The saved map is incomplete — ${formatBytes(size)} of ${formatBytes(expected)} reached storage. Nothing was kept, so no space was wasted. Try again, or download a smaller area or zoom range.`,
  );
}

/**
 * All events carry the same three counters, so a listener can draw progress without looking at the
 * phase. The record and the warning come only with `done`.
 */
export type AreaDownloadProgress = { done: number; total: number; bytes: number } & (
  | { phase: 'planning' | 'downloading' }
  | PmtilesProgress
  | { phase: 'done'; record: ArchiveRecord; warning: string }
);

export type DirectDownloadRequest = ArchiveBounds & {
  name?: string;
  urlTemplate: string;
  minZoom: number;
  maxZoom: number;
  tileType?: number;
  attribution?: string;
  onProgress?(progress: AreaDownloadProgress): void;
  concurrency?: number;
  kind?: ArchiveKind;
  tileCompression?: number;
  extraMetadata?: ArchiveMetadata | null;
};

const reportInterval = 250; // ms

/** Closing the page ends it; what must survive that is a download job. */
export async function downloadArchive(request: DirectDownloadRequest): Promise<ArchiveRecord> {
  // Comes before anything is planned or created, so a bad request has nothing to clean up.
  refuseBadRequest(request);
  const { minLat, minLon, maxLat, maxLon, minZoom, maxZoom, concurrency, onProgress } = request;
  // Without other word the tiles are taken for uncompressed images.
  const { name, tileType = 2, tileCompression = 1, extraMetadata, attribution = '', kind = 'tiles' } = request;
  const id = makeRandomId();
  const plan = planTiles(request);
  const total = plan.length;
  // Shared by `tileSource`, which counts, and the writer's progress below, which reports the same
  // count beside its own phase.
  let done = 0;
  onProgress?.({ phase: 'planning', done, total, bytes: 0 });

  // Passes the tiles through unchanged and counts them on the way, failed ones included, so `done`
  // reaches `total` even with gaps.
  async function* tileSource() {
    let lastReport = 0;
    for await (const tile of fetchTiles(plan, { concurrency })) {
      done++;
      // With `lastReport` at 0 the first tile is told at once, and the last one is told however
      // soon it follows. Between them at least 250 ms pass from report to report.
      if (done === total || Date.now() - lastReport >= reportInterval) {
        lastReport = Date.now();
        onProgress?.({ phase: 'downloading', done, total, bytes: 0 });
      }
      yield tile;
    }
  }

  const record = await saveAreaArchive(
    {
      id,
      name: name || defaultAreaName(id),
      bounds: { minLat, minLon, maxLat, maxLon },
      ...{ minZoom, maxZoom, tileType, tileCompression, extraMetadata, attribution, kind },
    },
    total,
    tileSource(),
    (progress) => onProgress?.({ ...progress, done, total }),
  );
  // An empty string stands for no warning, so listeners get text in either case.
  const warning = String(record.sourceMeta?.warning ?? '');
  onProgress?.({ phase: 'done', done, total, bytes: record.size, record, warning });
  return record;
}

/**
 * Rejects NaN and infinite bounds, and zooms that are fractions, reversed or outside 0 to 22. A
 * range of one zoom, such as 5 to 5, is allowed.
 */
function refuseBadRequest({ urlTemplate, minZoom, maxZoom, ...request }: DirectDownloadRequest): void {
  const { minLat, minLon, maxLat, maxLon } = request;
  if (!urlTemplate) throw new Error('urlTemplate required');
  if (![minLat, minLon, maxLat, maxLon].every(Number.isFinite)) throw new Error('bounds invalid');
  const areWhole = Number.isInteger(minZoom) && Number.isInteger(maxZoom);
  if (!areWhole || minZoom < 0 || minZoom > maxZoom || maxZoom > 22) throw new Error('zoom range invalid');
}

export type FetchedTile = TileResult & { status?: number; error?: string };

/** In the order in which they arrive, failed ones once more at the end. More are asked for only as the results are taken. */
export async function* fetchTiles(
  plan: TilePlanEntry[],
  { concurrency = 4 }: { concurrency?: number } = {},
): AsyncGenerator<FetchedTile> {
  const stop = new AbortController();
  // Kept between 1 and 16: a request for 0 still runs one at a time, and one for 40 runs 16.
  const limit = Math.min(16, Math.max(1, concurrency));
  const underWay = new Map<TilePlanEntry, Promise<[TilePlanEntry, FetchedTile]>>();
  // The entry travels with its tile, so the loop can tell which of the racing promises to take out
  // of the map.
  const start = async (entry: TilePlanEntry): Promise<[TilePlanEntry, FetchedTile]> => [
    entry,
    await fetchTile(entry, stop.signal),
  ];
  // A copy, since failed entries are appended and the caller's plan must stay as it is.
  const queue = [...plan];
  const repeated = new Set<TilePlanEntry>();
  let next = 0;
  try {
    // Both conditions are needed: a request still under way may fail and lengthen a queue that
    // looked finished.
    while (next < queue.length || underWay.size > 0) {
      // Runs only when the consumer asks for the next tile, which holds the number of fetched but
      // untaken tiles to the limit.
      for (; next < queue.length && underWay.size < limit; next++) underWay.set(queue[next], start(queue[next]));
      // `fetchTile` turns a failed request into a result, so one bad tile doesn't reject the race
      // and end the rest.
      const [entry, tile] = await Promise.race(underWay.values());
      underWay.delete(entry);
      // A tile is final when it has data, when the server says 404, or when it failed for the
      // second time. So each entry is yielded exactly once.
      if (tile.data || tile.status === 404 || repeated.has(entry)) yield tile;
      else {
        repeated.add(entry);
        // In a plan of 21 tiles the first failure becomes the 22nd entry, tried after all the
        // others have been started.
        queue.push(entry);
      }
    }
  } finally {
    stop.abort(); // whoever takes the tiles may have failed
  }
}

async function fetchTile({ z, x, y, url }: TilePlanEntry, stop: AbortSignal): Promise<FetchedTile> {
  try {
    const response = await requestTile(url, stop);
    if (!response.ok) return { z, x, y, data: null, status: response.status };
    // An empty body still gives an array, which counts as data; only null marks a tile that could
    // not be had.
    return { z, x, y, data: new Uint8Array(await response.arrayBuffer()) };
  } catch (error) {
    // There is no status here, as no whole answer came; that sets a broken connection apart from a
    // refusal by the server.
    return { z, x, y, data: null, error: errorText(error) };
  }
}
