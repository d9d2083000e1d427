/**
 * Saved offline maps as the map sees them. The archive store answers these hooks; until it is there, no map is saved.
 */
import { hook } from '../../core/hook';
import { services } from '../../core/services';

/** What a file or a server sent: nothing about the values is certain. */
export type ArchiveMetadata = Record<string, unknown>;

export type ArchiveRecord = {
  id: string;
  name: string;
  fileName: string;
  minLat: number;
  minLon: number;
  maxLat: number;
  maxLon: number;
  minZoom: number;
  maxZoom: number;
  /** The PMTiles code: 1 for vector tiles, 2 to 5 for images. */
  tileType: number;
  tileTypeName: string;
  attribution: string;
  /** In bytes. */
  size: number;
  /** `sourceKey` is the basemap that was downloaded; an imported archive may carry its style here. */
  sourceMeta?: ArchiveMetadata;
};

export type ArchiveReader = {
  getHeader(): Promise<unknown>;
  getMetadata(): Promise<unknown>;
};

export type MountedArchive = { record: ArchiveRecord; pmtiles: ArchiveReader; tileUrl: string };

/** What the check of an archive found, up to the stage that failed. */
export type ArchiveCheckReport = {
  ok: boolean;
  stage?: string;
  detail?: string;
  declaredBytes?: number;
  serverLength?: number | null;
  sizeOnDisk?: number | null;
  metaProbe?: unknown;
};

export type ArchiveBounds = Pick<ArchiveRecord, 'minLat' | 'minLon' | 'maxLat' | 'maxLon'>;

export type DemSource = { url: string; source: 'local' | 'network'; record: ArchiveRecord | null };

const notFound = (id: string): never => {
  throw new Error(`archive not found: ${id}`);
};

/** As last loaded from the archive store. */
export const offlineArchives = hook('offlineArchives', (): ArchiveRecord[] => []);

/** Opens an archive for drawing. Its failures are written for the user when they carry `quarlStorageOwn`. */
export const mountArchive = hook('mountArchive', async (id: string): Promise<MountedArchive> => notFound(id));

export const checkArchive = hook('checkArchive', async (id: string): Promise<ArchiveCheckReport> => notFound(id));

/** The saved elevation archive that fits the area best. */
export const findLocalDemArchive = hook(
  'findLocalDemArchive',
  async (_bounds: ArchiveBounds | null): Promise<ArchiveRecord | null> => null,
);

export const resolveDemSource = hook(
  'resolveDemSource',
  async (_wanted: { preferLocal: boolean; bounds: ArchiveBounds | null }): Promise<DemSource> => ({
    url: services.elevationTiles,
    source: 'network',
    record: null,
  }),
);

/** Opens a saved map as the basemap and moves the view there. */
export const useOfflineArchive = hook('useOfflineArchive', async (_id: string): Promise<void> => {});

export const isRasterTileType = (tileType: number): boolean => tileType >= 2 && tileType <= 5;

/** Whether there is anything in the archive that a vector style could draw. */
export const isVectorReady = (metadata: ArchiveMetadata | null | undefined): boolean =>
  metadata?.schema === 'shortbread' || (Array.isArray(metadata?.vector_layers) && metadata.vector_layers.length > 0);
