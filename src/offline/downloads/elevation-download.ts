/** Saves elevation tiles for offline terrain. */
import type { ArchiveBounds, ArchiveRecord } from '../../archives/archive-record';
import { elevationTileTemplate } from '../../archives/elevation-archives';
import { type DirectDownloadRequest, downloadArchive } from './area-archive';

export type DemRequest = ArchiveBounds &
  Partial<Pick<DirectDownloadRequest, 'name' | 'minZoom' | 'maxZoom' | 'onProgress'>>;

/**
 * The zooms stand before the spread, so a request with its own replaces 0 to 10, while the fields
 * after it are fixed. An empty name counts as none: the first ten characters of the ISO time, the
 * UTC day, complete the default.
 */
export const downloadDemArchive = ({ name, ...request }: DemRequest): Promise<ArchiveRecord> =>
  downloadArchive({
    minZoom: 0,
    maxZoom: 10,
    ...request,
    name: name || `Terrain DEM ${new Date().toISOString().slice(0, 10)}`,
    urlTemplate: elevationTileTemplate(),
    attribution: '© Mapterhorn DEM',
    tileType: 4,
    kind: 'dem',
    extraMetadata: { kind: 'dem' }, // the file alone tells it too
  });
