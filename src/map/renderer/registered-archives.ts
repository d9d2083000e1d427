/** The saved maps that are open for drawing. An archive that would draw a blank map is refused here, with the reason. */

import { mountArchive, type OpenArchive } from '../../archives/archive-reader';
import {
  type ArchiveMetadata,
  type ArchiveRecord,
  isRasterTileType,
  isVectorReady,
} from '../../archives/archive-record';
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';

export type RegisteredArchive = {
  id: string;
  record: ArchiveRecord;
  /** The address of the archive's TileJSON. */
  tileUrl: string;
  isVector: boolean;
  /** Of vector archives only. */
  metadata?: ArchiveMetadata;
};

/** `quarlStorageOwn` marks a message that is written for the user and shown as it is. */
export class ArchiveMetadataUnreadableError extends Error {
  override name = 'ArchiveMetadataUnreadableError';
  quarlStorageOwn = true;
  constructor(archiveName: string, cause: unknown) {
    super(
      `"${archiveName}" is a vector map whose layer list could not be read back. Without it there is nothing to draw, so the map would have been blank. Use Check on this map in Settings ▸ Map Data for the details.`,
      { cause },
    );
  }
}

export class ArchiveNoVectorLayersError extends Error {
  override name = 'ArchiveNoVectorLayersError';
  quarlStorageOwn = true;
  constructor(archiveName: string) {
    super(
      `"${archiveName}" is a vector map that carries no layer list, so there is nothing to draw from it. This one was saved without its schema and cannot be rendered — re-download the area, or save it from a raster basemap (USGS Topo) instead.`,
    );
  }
}

const state = moduleState(() => ({ archives: new Map<string, RegisteredArchive>() }));

/** By archive id. Whoever removes an archive deletes its entry. */
export const registeredArchives = (): Map<string, RegisteredArchive> => state.archives;

/** A failure leaves nothing behind: the next call tries again. */
export async function registerArchive(id: string): Promise<RegisteredArchive> {
  const known = state.archives.get(id);
  if (known) return known;
  const mounted = await mountArchive(id);
  const { record, tileUrl } = mounted;
  const archive: RegisteredArchive = { id, record, tileUrl, isVector: !isRasterTileType(record.tileType) };
  if (archive.isVector) archive.metadata = await readDrawableMetadata(mounted);
  state.archives.set(id, archive);
  return archive;
}

async function readDrawableMetadata({ record, pmtiles }: OpenArchive): Promise<ArchiveMetadata> {
  let metadata: ArchiveMetadata;
  try {
    metadata = (await pmtiles.getMetadata()) as ArchiveMetadata;
  } catch (cause) {
    await recordDiagnosis(record);
    const error = new ArchiveMetadataUnreadableError(record.name, cause);
    recordError(error, 'archive-metadata-unreadable');
    throw error;
  }
  if (isVectorReady(metadata)) return metadata;
  const error = new ArchiveNoVectorLayersError(record.name);
  recordError(error, 'archive-no-vector-layers');
  throw error;
}

async function recordDiagnosis({ id, name }: ArchiveRecord): Promise<void> {
  try {
    const { checkArchive } = await import('../../archives/archive-check');
    const { stage, declaredBytes, serverLength, sizeOnDisk, metaProbe = null, detail } = await checkArchive(id);
    recordError(
      `archive "${name}": stage=${stage} declared=${declaredBytes} served=${serverLength} onDisk=${sizeOnDisk} metaProbe=${JSON.stringify(metaProbe)} detail=${detail}`,
      'archive-metadata-diagnosis',
    );
  } catch (error) {
    recordError(error, 'archive-metadata-diagnosis-failed', 'warn');
  }
}
