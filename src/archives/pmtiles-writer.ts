/**
 * Writes offline maps as PMTiles archives (version 3), in one pass from a stream of tiles whose number and size aren't
 * known. Room is kept at the front for what is known last:
 *
 *     0        header (127 bytes) and root directory, written last: a file that broke off has none
 *     16,384   metadata
 *     81,920   contents of the tiles, each once, then the leaf directories
 *
 * In memory are the directory and the digests of the contents, not the tiles.
 */
import { type ArchiveBounds, type ArchiveMetadata, tileTypeNameOf } from './archive-record';
import type { Bytes } from './join-bytes';
import type { ArchiveFileHandle } from './native-archive-store';
import { buildPmtilesDirectories, type DirectoryEntry, mergeRuns } from './pmtiles-directory';
import { encodeHeader, headerLength } from './pmtiles-header';
import { hilbertTileId, type TileAddress } from './tile-maths';

/** Without data, the tile could not be had. */
export type TileResult = TileAddress & { data?: Bytes | null };

export type PmtilesProgress = { phase: 'writing' | 'finalizing'; written: number; dropped: number; bytes: number };

export type PmtilesWriteOptions = {
  /** Asked for one tile at a time, so that the pace of the storage is the pace of the source. */
  tileSource: AsyncIterable<TileResult>;
  /** The PMTiles code: 1 for vector tiles, 2 to 5 for images. */
  tileType: number;
  minZoom: number;
  maxZoom: number;
  bounds: ArchiveBounds;
  attribution?: string;
  name?: string;
  center?: { zoom?: number; lon?: number; lat?: number };
  onProgress?(progress: PmtilesProgress): void;
  /** 1 for none, 2 for gzip: the tiles are stored as they come. */
  tileCompression?: number;
  extraMetadata?: ArchiveMetadata | null;
  /** For tiles from a stranger: more bytes of different contents than these are refused. */
  mostTileBytes?: number;
};

export type PmtilesWriteResult = {
  /** In the directory, where neighbours with one content share an entry. */
  entries: number;
  written: number;
  dropped: number;
  /** Distinct contents. */
  unique: number;
  tileDataLen: number;
  /** The length of the file. */
  totalSize: number;
};

export const tooManyBytes = 'This file is damaged: its tiles take up more room than it has.';

const metadataStart = 16_384;
const tilesStart = 81_920;
const rootLimit = metadataStart - headerLength;
/** Tiles whose digests are computed at the same time. */
const batchSize = 16;

const hexOfBytes = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'));

export async function sha1Hex(bytes: Bytes): Promise<string> {
  let text = '';
  for (const byte of new Uint8Array(await crypto.subtle.digest('SHA-1', bytes))) text += hexOfBytes[byte];
  return text;
}

function encodeMetadata(options: PmtilesWriteOptions): Bytes {
  const { name = 'Custom area', attribution = '', tileType, extraMetadata } = options;
  const metadata = { name, attribution, format: tileTypeNameOf(tileType), ...extraMetadata };
  const bytes = new TextEncoder().encode(JSON.stringify(metadata));
  const room = tilesStart - metadataStart;
  if (bytes.length > room) throw new Error(`archive metadata is ${bytes.length} bytes, over the ${room} reserved`);
  return bytes;
}

/** After a failure the file is the caller's to delete. */
export async function writePmtilesArchive(
  handle: Pick<ArchiveFileHandle, 'createWritable'>,
  options: PmtilesWriteOptions,
): Promise<PmtilesWriteResult> {
  const metadata = encodeMetadata(options);
  const stream = await handle.createWritable();
  try {
    await stream.write({ type: 'write', position: metadataStart, data: metadata });
    await stream.seek(tilesStart);
    const tiles = await writeTiles(stream, options);
    const result = await writeDirectories(stream, tiles, metadata.length, options);
    await stream.close();
    return result;
  } catch (error) {
    await stream.abort();
    throw error;
  }
}

type ArchiveStream = Awaited<ReturnType<ArchiveFileHandle['createWritable']>>;
type WrittenTiles = { entries: DirectoryEntry[]; dropped: number; unique: number; bytes: number };

async function writeTiles(stream: ArchiveStream, options: PmtilesWriteOptions) {
  const { tileSource, onProgress, mostTileBytes = Infinity } = options;
  const tiles: WrittenTiles = { entries: [], dropped: 0, unique: 0, bytes: 0 };
  /** The first entry of each content, by digest. */
  const contents = new Map<string, DirectoryEntry>();
  const report = (phase: PmtilesProgress['phase']) =>
    onProgress?.({ phase, written: tiles.entries.length, dropped: tiles.dropped, bytes: tiles.bytes });

  const writeBatch = async (batch: { tileId: number; data: Bytes }[]) => {
    const digests = await Promise.all(batch.map(({ data }) => sha1Hex(data)));
    for (const [index, { tileId, data }] of batch.entries()) {
      const known = contents.get(digests[index]);
      const entry = { tileId, runLen: 1, offset: known?.offset ?? tiles.bytes, length: data.length };
      tiles.entries.push(entry);
      if (known) continue;
      contents.set(digests[index], entry);
      tiles.bytes += data.length;
      if (tiles.bytes > mostTileBytes) throw new Error(tooManyBytes);
      await stream.write(data);
    }
  };

  let batch: { tileId: number; data: Bytes }[] = [];
  for await (const { z, x, y, data } of tileSource) {
    if (!data?.length) {
      tiles.dropped++;
      continue;
    }
    batch.push({ tileId: hilbertTileId(z, x, y), data });
    if (batch.length < batchSize) continue;
    await writeBatch(batch);
    batch = [];
    report('writing');
  }
  await writeBatch(batch);
  tiles.unique = contents.size;
  report('finalizing');
  return tiles;
}

/** The stream is at the end of the tiles. */
async function writeDirectories(
  stream: ArchiveStream,
  { entries, dropped, unique, bytes }: WrittenTiles,
  metadataLength: number,
  { tileType, minZoom, maxZoom, bounds, center, tileCompression = 1 }: PmtilesWriteOptions,
): Promise<PmtilesWriteResult> {
  entries.sort((a, b) => a.tileId - b.tileId);
  const isClustered = entries.every(({ offset }, index) => index === 0 || offset >= entries[index - 1].offset);
  const merged = mergeRuns(entries);
  const { rootBytes, leavesBytes } = buildPmtilesDirectories(merged, rootLimit);
  await stream.write(leavesBytes);
  const header = encodeHeader({
    rootOffset: headerLength,
    rootLength: rootBytes.length,
    metadataOffset: metadataStart,
    metadataLength,
    leavesOffset: tilesStart + bytes,
    leavesLength: leavesBytes.length,
    tileDataOffset: tilesStart,
    tileDataLength: bytes,
    addressedTiles: entries.length,
    tileEntries: merged.length,
    tileContents: unique,
    isClustered,
    tileCompression,
    tileType,
    minZoom,
    maxZoom,
    bounds,
    center: {
      zoom: center?.zoom ?? minZoom,
      lon: center?.lon ?? (bounds.minLon + bounds.maxLon) / 2,
      lat: center?.lat ?? (bounds.minLat + bounds.maxLat) / 2,
    },
  });
  await stream.write({ type: 'write', position: 0, data: header });
  await stream.write(rootBytes);
  return {
    entries: merged.length,
    written: entries.length,
    dropped,
    unique,
    tileDataLen: bytes,
    totalSize: tilesStart + bytes + leavesBytes.length,
  };
}
