/** Examines a saved archive stage by stage and tells how far it got. It changes nothing, and it never fails. */
import type { Header, PMTiles } from 'pmtiles';
import { errorText } from '../core/error-text';
import { formatBytes } from '../core/format-bytes';
import { formatNumber } from '../core/i18n/locale-formatting';
import { translateText } from '../core/i18n/translation';
import { archiveFileSize } from './archive-files';
import { findArchive } from './archive-list';
import { declaredArchiveBytes, getArchiveReadPath, openRecordReader } from './archive-reader';
import {
  type ArchiveMetadata,
  type ArchiveRecord,
  type ArchiveStorage,
  isRasterTileType,
  isVectorReady,
  storageOf,
  tileAreaOf,
} from './archive-record';
import { contentRangeTotal, probeLimit, probeRange, type RangeProbe } from './byte-sources';
import { nativeArchiveUrl } from './native-archive-store';
import { clampToGrid, latToTileY, lonToTileX } from './tile-maths';

/**
 * `truncated` and `vector_layers` are set only just before their error is thrown, so they appear
 * in failed reports alone. `fetch` runs for native archives only.
 */
type Stage = 'record' | 'stat' | 'fetch' | 'getHeader' | 'truncated' | 'vector_layers' | 'getMetadata' | 'getZxy';

/** A field is there once its stage has run. */
export type ArchiveCheckReport = {
  id: string;
  /**
   * True only when every stage that applies to this archive has passed; `stage` is then removed.
   */
  ok: boolean;
  /** Where the check ended, and why. */
  stage?: Stage;
  detail?: string;

  name?: string;
  fileName?: string;
  storage?: ArchiveStorage;
  readPath?: 'bridge' | 'http' | 'file';
  recordedSize?: number | null;
  sizeOnDisk?: number | null;
  /**
   * Also true when one of the two sizes is unknown, so it proves a match only when both are there.
   */
  sizeMatches?: boolean;

  // Native archives: the first 7 bytes as the shell's local route gives them
  url?: string;
  status?: number;
  contentRange?: string | null;
  contentLength?: string | null;
  acceptRanges?: string | null;
  bytesReturned?: number;
  magic?: string;
  rangeHonoured?: boolean;
  serverLength?: number | null;

  header?: Pick<Header, 'minZoom' | 'maxZoom' | 'tileType'>;
  declaredBytes?: number;
  /**
   * Null when no length is known, and 0 when the file is as long as declared or longer.
   */
  shortBy?: number | null;
  metaProbe?: RangeProbe;
  tailProbe?: RangeProbe;
  leafProbe?: RangeProbe;

  isVector?: boolean;
  vectorLayers?: number;
  vectorLayerIds?: unknown[];
  probeTile?: string;
  probeTileBytes?: number;
};

export async function checkArchive(id: string): Promise<ArchiveCheckReport> {
  const report: ArchiveCheckReport = { id, ok: false };
  try {
    // Fills the same object step by step, so after a failure the report still holds all that was
    // found before it.
    await examine(report);
    report.ok = true;
    // Otherwise the last stage, `getZxy`, would read as the place of a failure.
    delete report.stage;
  } catch (error) {
    report.detail = errorText(error);
  }
  return report;
}

/** Each stage is named before it runs, so that a failure anywhere in it is told as that stage's. */
async function examine(report: ArchiveCheckReport): Promise<void> {
  report.stage = 'record';
  const record = await findArchive(report.id);
  if (!record) throw new Error(translateText('no archive record with that id'));
  const isNative = storageOf(record) === 'native';
  report.name = record.name;
  report.storage = storageOf(record);
  report.readPath = isNative ? getArchiveReadPath() : 'file';
  report.fileName = record.fileName;
  report.recordedSize = record.size ?? null;

  report.stage = 'stat';
  // Set first, so that the field is there even when asking for the size fails.
  report.sizeOnDisk = null;
  report.sizeOnDisk = await archiveFileSize(record);
  const { sizeOnDisk, recordedSize } = report;
  // A difference is only reported. What ends the check is a file shorter than its header declares,
  // in `compareLength`.
  report.sizeMatches = sizeOnDisk === null || recordedSize === null || sizeOnDisk === recordedSize;

  if (isNative) {
    report.stage = 'fetch';
    await readStartOverRoute(record, report);
  }

  report.stage = 'getHeader';
  const pmtiles = await openRecordReader(record);
  const header = await pmtiles.getHeader();
  report.header = { minZoom: header.minZoom, maxZoom: header.maxZoom, tileType: header.tileType };

  // Comes before the other reads, so that a file cut short is named as such and not as a failure
  // to read metadata or a tile.
  compareLength(header, report);
  // The probes need the address that `readStartOverRoute` has put into the report, which only
  // native archives have.
  if (isNative) await probeParts(header, report);
  report.isVector = !isRasterTileType(record.tileType);
  if (report.isVector) await examineLayers(pmtiles, report);
  await readMiddleTile(record, header, pmtiles, report);
}

/** Only a failed request ends the check here: the answer itself is just reported. */
async function readStartOverRoute({ fileName }: ArchiveRecord, report: ArchiveCheckReport): Promise<void> {
  const url = nativeArchiveUrl(fileName);
  report.url = url;
  // Both ends of a byte range count, so 0-6 asks for seven bytes, the length of the word PMTiles
  // at the start of such a file.
  const response = await fetch(url, { headers: { Range: 'bytes=0-6' }, signal: AbortSignal.timeout(probeLimit) });
  const bytes = new Uint8Array(await response.arrayBuffer());
  report.status = response.status;
  report.contentRange = response.headers.get('content-range');
  report.contentLength = response.headers.get('content-length');
  report.acceptRanges = response.headers.get('accept-ranges');
  report.bytesReturned = bytes.length;
  report.magic = new TextDecoder().decode(bytes.subarray(0, 7));
  // A server that ignores the range answers 200 instead of 206, and this is then false.
  report.rangeHonoured = response.status === 206 && bytes.length === 7;
  report.serverLength = contentRangeTotal(report.contentRange);
}

/**
 * The length told by the route comes first, as the reads go through it; the size on disk stands in
 * when there is none. `??` keeps a length of 0 as a real answer.
 */
const knownLength = ({ serverLength, sizeOnDisk }: ArchiveCheckReport): number | null =>
  serverLength ?? sizeOnDisk ?? null;

function compareLength(header: Header, report: ArchiveCheckReport): void {
  const declared = declaredArchiveBytes(header);
  const found = knownLength(report);
  report.declaredBytes = declared;
  // With 1000 bytes declared and 900 found this is 100; with 1200 found it is 0.
  report.shortBy = found === null ? null : Math.max(0, declared - found);
  if (found === null || !report.shortBy) return;
  // The stage still says `getHeader` here, though the header was read well.
  report.stage = 'truncated';
  throw new Error(
    `the file is ${formatBytes(report.shortBy)} shorter than its own header says — ${formatNumber(found)} bytes there against ${formatNumber(declared)} declared. Every read past the end of it is refused, which is why the header parses and nothing else does. The download did not finish writing this file and it cannot be repaired — delete this map and download it again.`,
  );
}

async function probeParts(header: Header, report: ArchiveCheckReport): Promise<void> {
  const { url = '', declaredBytes = 0 } = report;
  const length = knownLength(report);
  // With a length of 0 or none there is no last byte to ask for.
  if (!length) return;
  const { jsonMetadataOffset, jsonMetadataLength, leafDirectoryOffset, leafDirectoryLength } = header;
  if (jsonMetadataLength > 0) {
    // The end is inclusive: 50 bytes from offset 200 are 200 to 249.
    report.metaProbe = await probeRange(url, jsonMetadataOffset, jsonMetadataOffset + jsonMetadataLength - 1);
  }
  // One byte, the very last, shows whether the route reaches the end of the file.
  report.tailProbe = await probeRange(url, length - 1, length - 1);
  if (leafDirectoryLength) {
    // At most 16 bytes, and none past the declared end: from offset 1000 in an archive of 1010
    // bytes it asks for 1000 to 1009.
    const end = Math.min(leafDirectoryOffset + 15, declaredBytes - 1);
    report.leafProbe = await probeRange(url, leafDirectoryOffset, end);
  }
}

async function examineLayers(pmtiles: PMTiles, report: ArchiveCheckReport): Promise<void> {
  report.stage = 'getMetadata';
  const metadata = (await pmtiles.getMetadata()) as ArchiveMetadata | null;
  // Missing metadata, or a `vector_layers` that is no list, counts as no layers.
  const layers: unknown[] = Array.isArray(metadata?.vector_layers) ? metadata.vector_layers : [];
  report.vectorLayers = layers.length;
  // The first 12 are enough for a report. An entry that is null gives an undefined id and doesn't
  // fail.
  report.vectorLayerIds = layers.slice(0, 12).map((layer) => (layer as { id?: unknown } | null)?.id);
  if (isVectorReady(metadata)) return;
  report.stage = 'vector_layers';
  throw new Error('the archive carries no vector_layers, so there is nothing to draw');
}

/**
 * Reads one real tile, the one in the middle of the archive's area at its lowest zoom. At zoom 0
 * the grid has a single tile, so the address is 0/0/0.
 */
async function readMiddleTile(
  record: ArchiveRecord,
  { minZoom: z = 0 }: Header,
  pmtiles: PMTiles,
  report: ArchiveCheckReport,
): Promise<void> {
  report.stage = 'getZxy';
  const { minLon, maxLon, minLat, maxLat } = tileAreaOf(record);
  const x = clampToGrid(lonToTileX((minLon + maxLon) / 2, z), z);
  const y = clampToGrid(latToTileY((minLat + maxLat) / 2, z), z);
  report.probeTile = `${z}/${x}/${y}`;
  const tile = await pmtiles.getZxy(z, x, y);
  // No tile and an empty tile both give 0, and both fail the check.
  report.probeTileBytes = tile?.data.byteLength ?? 0;
  if (!report.probeTileBytes) {
    throw new Error(`no tile came back for ${report.probeTile} at the archive's own minimum zoom`);
  }
}
