/** Reads elevation tiles: from the saved archive that serves the view best, and from the public service. */
import { openArchiveReader } from '../../archives/archive-reader';
import type { ArchiveRecord } from '../../archives/archive-record';
import { elevationTileTemplate, findLocalDemArchive } from '../../archives/elevation-archives';
import { fillTileUrl, type TileAddress } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import { getViewBounds } from '../../map/map-view';

const timeLimit = 15_000;

export type SavedElevation = {
  record: ArchiveRecord;
  /** The picture of a tile; null when the archive doesn't have it, or is deleted by now. */
  readTile(tile: TileAddress, signal?: AbortSignal): Promise<ArrayBuffer | null>;
};

/**
 * Opens the best archive for the view, unless `open` is that one already. Null when no elevation is saved. The archive
 * may still not reach the view.
 */
export async function openSavedElevation(open: SavedElevation | null = null): Promise<SavedElevation | null> {
  const best = await findLocalDemArchive(getViewBounds());
  if (!best || best.id === open?.record.id) return best && open;
  const { record, pmtiles } = await openArchiveReader(best.id);
  return {
    record,
    async readTile({ z, x, y }, signal) {
      try {
        return (await pmtiles.getZxy(z, x, y, signal))?.data ?? null;
      } catch (error) {
        signal?.throwIfAborted();
        recordError(error, 'saved-elevation', 'warn');
        return null;
      }
    },
  };
}

/** The picture of a tile of the public service; null when it has none there. Fails when the service can't be reached. */
export async function fetchElevationTile(tile: TileAddress, signal?: AbortSignal): Promise<ArrayBuffer | null> {
  const template = elevationTileTemplate();
  if (!template) return null;
  const limit = AbortSignal.timeout(timeLimit);
  const response = await fetch(fillTileUrl(template, tile), {
    signal: signal ? AbortSignal.any([signal, limit]) : limit,
  });
  if (response.status === 404 || response.status === 204) return null;
  if (!response.ok) throw new Error(`elevation tile ${response.status}`);
  return response.arrayBuffer();
}
