/** Reads elevation tiles: from the saved archive that serves the view best, and from the public service. */
import { openArchiveReader } from '../../archives/archive-reader';
import type { ArchiveRecord } from '../../archives/archive-record';
import { elevationTileTemplate, findLocalDemArchive } from '../../archives/elevation-archives';
import { fillTileUrl, type TileAddress, tilesInBounds } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import { anySignal } from '../../core/older-browsers';
import { isDefaultService } from '../../core/services';
import { getViewBounds } from '../../map/map-view';

const timeLimit = 15_000;

export type SavedElevation = {
  record: ArchiveRecord;
  /** The picture of a tile; null when the archive doesn't have it, or is deleted by now. */
  readTile(tile: TileAddress, signal?: AbortSignal): Promise<ArrayBuffer | null>;
};

/**
 * Opens the best archive for an area, which is the view unless it is given, unless `open` is that one already. Null when
 * no elevation is saved. The archive may still not reach the area.
 */
export async function openSavedElevation(
  open: SavedElevation | null = null,
  area: Parameters<typeof findLocalDemArchive>[0] = getViewBounds(),
): Promise<SavedElevation | null> {
  const best = await findLocalDemArchive(area);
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

/** Whether the tile, or the part of a coarser one that stands for it, lies in the area of the archive. */
export function coversTile({ record }: SavedElevation, { z, x, y }: TileAddress): boolean {
  const { x0, x1, y0, y1 } = tilesInBounds(record, z);
  return x >= x0 && x <= x1 && y >= y0 && y <= y1;
}

/** The default service has all land: where it has no tile is the open sea. Another one may have a region alone. */
export const isSeaWhereNone = (): boolean => isDefaultService('elevationTiles');

/** The picture of a tile of the public service; null when it has none there. Fails when the service can't be reached. */
export async function fetchElevationTile(tile: TileAddress, signal?: AbortSignal): Promise<ArrayBuffer | null> {
  const template = elevationTileTemplate();
  if (!template) return null;
  const limit = AbortSignal.timeout(timeLimit);
  const response = await fetch(fillTileUrl(template, tile), {
    signal: anySignal(signal, limit),
  });
  if (response.status === 404 || response.status === 204) return null;
  if (!response.ok) throw new Error(`elevation tile ${response.status}`);
  return response.arrayBuffer();
}
