/** Reads all tiles of an archive as they lie in the file, in long runs, instead of looking for one after the other. */
import type { Entry, Header, PMTiles } from 'pmtiles';
import { tileIdToZxy } from 'pmtiles';
import type { Bytes } from '../../archives/join-bytes';
import type { TileAddress } from '../../archives/tile-maths';

/** Without data, the tile could not be read. */
export type ArchiveTile = TileAddress & { data: Bytes | null };

const entryLimit = 65_536;
const runLimit = 4 * 1024 * 1024; // bytes

export async function* readArchiveTiles(archive: PMTiles): AsyncGenerator<ArchiveTile> {
  const header = await archive.getHeader();
  for await (const entries of listEntries(archive, header)) {
    for (const run of joinNeighbours(entries)) {
      const contents = await readContents(archive, header, run);
      for (const [index, { tileId, runLength }] of run.entries()) {
        for (let id = tileId; id < tileId + runLength; id++) {
          const [z, x, y] = tileIdToZxy(id);
          yield { z, x, y, data: contents[index] };
        }
      }
    }
  }
}

/** The entries of the directories, many at a time. Each directory is read once, though it may be named again and again. */
async function* listEntries({ cache, source }: PMTiles, header: Header): AsyncGenerator<Entry[]> {
  const clip = clipToZooms(header);
  let entries: Entry[] = [];
  const root = { offset: header.rootDirectoryOffset, length: header.rootDirectoryLength };
  const directories = new Map([[root.offset, root]]);
  for (const { offset, length } of directories.values()) {
    for (const entry of await cache.getDirectory(source, offset, length, header)) {
      const leaf = { offset: header.leafDirectoryOffset + entry.offset, length: entry.length };
      if (entry.runLength > 0) entries.push(...clip(entry));
      else if (!directories.has(leaf.offset)) directories.set(leaf.offset, leaf);
    }
    if (entries.length < entryLimit) continue;
    yield entries;
    entries = [];
  }
  yield entries;
}

/** The number of the first tile of a zoom. */
const firstTileId = (zoom: number): number => (4 ** zoom - 1) / 3;

/** Leaves the tiles of the archive's zooms, and fails when there are more than these can hold. */
function clipToZooms({ minZoom, maxZoom }: Header): (entry: Entry) => Entry[] {
  const start = firstTileId(minZoom);
  const end = firstTileId(maxZoom + 1);
  let room = end - start;
  return (entry) => {
    const tileId = Math.max(start, entry.tileId);
    const runLength = Math.min(end, entry.tileId + entry.runLength) - tileId;
    if (runLength <= 0) return [];
    room -= runLength;
    if (room < 0) throw new Error('The map is damaged: it lists more tiles than its zooms can hold.');
    return [{ ...entry, tileId, runLength }];
  };
}

const endOf = ({ offset, length }: Entry): number => offset + length;

/** Contents that follow each other in the file are read at once. They needn't be in the order of their tiles. */
function joinNeighbours(entries: Entry[]): Entry[][] {
  const runs: Entry[][] = [];
  for (const entry of entries.sort((a, b) => a.offset - b.offset)) {
    const run = runs.at(-1);
    const continues = run && entry.offset <= endOf(run[run.length - 1]) && endOf(entry) - run[0].offset <= runLimit;
    if (continues) run.push(entry);
    else runs.push([entry]);
  }
  return runs;
}

/** Where a run can't be read, its tiles are tried one by one. */
async function readContents(archive: PMTiles, header: Header, entries: Entry[]): Promise<(Bytes | null)[]> {
  const start = entries[0].offset;
  const end = Math.max(...entries.map(endOf));
  try {
    const { data } = await archive.source.getBytes(header.tileDataOffset + start, end - start, undefined, header.etag);
    if (data.byteLength < end - start) throw new Error('the file ends before its tiles do');
    return await Promise.all(
      entries.map(async ({ offset, length }) => {
        const content = data.slice(offset - start, offset - start + length);
        return new Uint8Array(await archive.decompress(content, header.tileCompression));
      }),
    );
  } catch {
    if (entries.length === 1) return [null];
    const contents = [];
    for (const entry of entries) contents.push(...(await readContents(archive, header, [entry])));
    return contents;
  }
}
