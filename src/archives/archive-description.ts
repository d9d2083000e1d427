/** What a PMTiles file tells of itself, as its record needs it. */
import { bytesToHeader, type PMTiles } from 'pmtiles';
import { formatBytes } from '../core/format-bytes';
import { declaredArchiveBytes } from './archive-reader';
import { type ArchiveMetadata, type ArchiveRecord, tileTypeNameOf } from './archive-record';
import type { Bytes } from './join-bytes';
import { headerLength } from './pmtiles-header';

/** Larger than any device; a header that speaks of more is noise. */
const largestFile = 1e15;

/** The file itself is at fault, and not the reading of it. */
export class BrokenArchiveError extends Error {}

/** Names what a file is instead, by its first bytes. */
export function refuseOtherFile(start: Bytes): void {
  const signature = new TextDecoder('latin1').decode(start.subarray(0, 15));
  if (signature.startsWith('PMTiles\x03')) return;
  if (signature === 'SQLite format 3')
    throw new BrokenArchiveError('this is an MBTiles file. Its name must end in .mbtiles');
  if (signature.startsWith('PM'))
    throw new BrokenArchiveError('it has an old version of the format. Convert it to version 3');
  throw new BrokenArchiveError('this is another kind of file. An offline map ends in .pmtiles or .mbtiles');
}

/** Fails with a `BrokenArchiveError` when the file is no whole archive. Metadata that can't be read counts as none. */
export async function describeArchive(
  archive: PMTiles,
  size: number,
): Promise<Omit<ArchiveRecord, 'id' | 'name' | 'fileName' | 'storage' | 'importedAt' | 'kind' | 'bundled'>> {
  const { data } = await archive.source.getBytes(0, headerLength);
  refuseOtherFile(new Uint8Array(data));
  if (data.byteLength < headerLength) throw new BrokenArchiveError('the file is cut short');
  const header = bytesToHeader(data);
  const missing = declaredArchiveBytes(header) - size;
  if (missing > largestFile) throw new BrokenArchiveError('the file is damaged');
  if (missing > 0) throw new BrokenArchiveError(`the file is cut short, ${formatBytes(missing)} are missing`);
  const metadata = ((await archive.getMetadata().catch(() => null)) ?? {}) as ArchiveMetadata;
  const { minZoom, maxZoom, minLon, minLat, maxLon, maxLat, tileType } = header;
  return {
    ...{ size, minZoom, maxZoom, minLon, minLat, maxLon, maxLat, tileType },
    tileTypeName: tileTypeNameOf(tileType),
    attribution: typeof metadata.attribution === 'string' ? metadata.attribution : '',
    sourceMeta: metadata,
  };
}
