/** What is known of a saved offline map. */
import { formatNumber } from '../core/i18n/locale-formatting';

/** What a file or a server sent: nothing about the values is certain. */
export type ArchiveMetadata = Record<string, unknown>;

export type ArchiveStorage = 'native' | 'opfs';
export type ArchiveKind = 'tiles' | 'dem';

/** In degrees. */
export type ArchiveBounds = { minLat: number; minLon: number; maxLat: number; maxLon: number };

export type ArchiveRecord = ArchiveBounds & {
  id: string;
  name: string;
  fileName: string;
  /** Missing in records from before native storage: private storage. */
  storage?: ArchiveStorage;
  /** In bytes. */
  size: number;
  minZoom: number;
  maxZoom: number;
  /** The PMTiles code: 1 for vector tiles, 2 to 5 for images. */
  tileType: number;
  tileTypeName: string;
  attribution: string;
  kind: ArchiveKind;
  /** `sourceKey` is the basemap that was downloaded; an imported archive has its own metadata here. */
  sourceMeta?: ArchiveMetadata;
  /** Came with the app. */
  bundled: boolean;
  /** In milliseconds since 1970. */
  importedAt: number;
};

/** A damaged store may hold anything. */
export function isArchiveRecord(value: unknown): value is ArchiveRecord {
  const { id, name, fileName, minZoom, maxZoom, tileType } = (value ?? {}) as Partial<ArchiveRecord>;
  const hasTexts = [id, name, fileName].every((text) => typeof text === 'string');
  return hasTexts && [minZoom, maxZoom, tileType].every(Number.isFinite);
}

/** Where the tiles are. A file that doesn't tell its area has the whole world in its record. */
export function tileAreaOf(record: ArchiveRecord): ArchiveBounds {
  const area = record.sourceMeta?.tileBounds as ArchiveBounds | null | undefined;
  const isKnown = [area?.minLat, area?.minLon, area?.maxLat, area?.maxLon].every(Number.isFinite);
  return area && isKnown ? area : record;
}

const tileTypeNames = ['unknown', 'mvt', 'png', 'jpeg', 'webp', 'avif'];

export const tileTypeNameOf = (tileType: number): string => tileTypeNames[tileType] ?? 'unknown';

export const isRasterTileType = (tileType: number): boolean => tileType >= 2 && tileType <= 5;

/** Whether there is anything in the archive that a vector style could draw. */
export const isVectorReady = (metadata: ArchiveMetadata | null | undefined): boolean =>
  metadata?.schema === 'shortbread' || (Array.isArray(metadata?.vector_layers) && metadata.vector_layers.length > 0);

export const storageOf = ({ storage }: Pick<ArchiveRecord, 'storage'>): ArchiveStorage =>
  storage === 'native' ? 'native' : 'opfs';

export type DownloadCompletion = { completionRatio: number; incomplete: boolean; warning: string };

/** How much of a planned download is in the archive. Below nine tenths, the user is warned. */
export function completionOf(planned: number, written: number): DownloadCompletion {
  const completionRatio = planned > 0 ? written / planned : 0;
  const incomplete = planned > 0 && completionRatio < 0.9;
  const percent = Math.min(99, Math.round(completionRatio * 100));
  const warning =
    written < planned
      ? `Only ${formatNumber(written)} of ${formatNumber(planned)} planned tiles were saved (${percent}%). Some areas may need a retry.`
      : '';
  return { completionRatio, incomplete, warning };
}
