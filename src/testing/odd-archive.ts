/** Archives as no program of good will writes them. */
import type { Bytes } from '../archives/join-bytes';
import { type DirectoryEntry, encodeDirectory } from '../archives/pmtiles-directory';
import { encodeHeader, headerLength } from '../archives/pmtiles-header';

export type OddArchive = {
  root?: DirectoryEntry[];
  leaves?: Bytes;
  metadata?: Bytes;
  /** How directories and metadata are packed, and the tiles: 1 for not at all, 2 for gzip. */
  internalCompression?: number;
  tileCompression?: number;
  maxZoom?: number;
};

export async function gzip(bytes: Bytes): Promise<Bytes> {
  const packed = new Blob([bytes]).stream().pipeThrough(new CompressionStream('gzip'));
  return new Uint8Array(await new Response(packed).arrayBuffer());
}

/** With one tile, "tile", unless the directory says otherwise. */
export async function makeOddArchive({
  root = [{ tileId: 0, runLen: 1, offset: 0, length: 4 }],
  leaves = new Uint8Array(),
  metadata = new TextEncoder().encode('{}'),
  internalCompression = 1,
  tileCompression = 1,
  maxZoom = 0,
}: OddArchive = {}): Promise<Bytes> {
  const tiles = new TextEncoder().encode('tile');
  const directory = encodeDirectory(root);
  const parts = [internalCompression === 2 ? await gzip(directory) : directory, metadata, leaves, tiles];
  const starts = parts.map((_, index) => parts.slice(0, index).reduce((end, { length }) => end + length, headerLength));
  const header = encodeHeader({
    ...{
      rootOffset: starts[0],
      rootLength: parts[0].length,
      metadataOffset: starts[1],
      metadataLength: parts[1].length,
    },
    ...{
      leavesOffset: starts[2],
      leavesLength: leaves.length,
      tileDataOffset: starts[3],
      tileDataLength: tiles.length,
    },
    ...{ addressedTiles: 1, tileEntries: 1, tileContents: 1, isClustered: true, tileCompression, tileType: 2 },
    ...{ minZoom: 0, maxZoom, bounds: { minLat: -85, minLon: -180, maxLat: 85, maxLon: 180 } },
    center: { zoom: 0, lon: 0, lat: 0 },
  });
  header[97] = internalCompression;
  return new Uint8Array(await new Blob([header, ...parts]).arrayBuffer());
}
