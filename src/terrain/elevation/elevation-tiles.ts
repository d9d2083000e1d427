/** Reads elevation tiles: from the saved archive that serves the view best, and from the public service. */
import { openArchiveReader } from '../../archives/archive-reader';
import type { ArchiveRecord } from '../../archives/archive-record';
import { elevationTileTemplate, findLocalDemArchive } from '../../archives/elevation-archives';
import { fillTileUrl, type TileAddress } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import { getViewBounds } from '../../map/lat-lng-bounds';
import { decodeTerrariumTile, type HeightsTile } from './heights';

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

/** Fails when the bytes are no picture. Runs in workers too. */
export async function decodeElevationTile(picture: ArrayBuffer): Promise<HeightsTile | null> {
  // The colours are numbers: nothing may correct them.
  const image = await createImageBitmap(new Blob([picture]), {
    colorSpaceConversion: 'none',
    premultiplyAlpha: 'none',
  });
  const { width: size, height } = image;
  const canvas = new OffscreenCanvas(size, height);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  context?.drawImage(image, 0, 0);
  image.close();
  if (!context || size !== height) return null;
  return { size, data: decodeTerrariumTile(context.getImageData(0, 0, size, size).data, size) };
}
