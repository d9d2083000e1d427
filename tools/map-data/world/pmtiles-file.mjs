/** Packs vector tiles into a PMTiles file (version 3). */
import { gzipSync } from 'node:zlib';

const headerSize = 127;
/** A reader gets header and directory with its first request of 16 KB. */
const largestDirectory = 16_384 - headerSize;
/** Entries of a leaf: where the directory is too large for one, the root lists leaves. */
const leafSize = 4096;
const gzipped = 2;
const vectorTiles = 1;

/** `tiles` are gzipped and in the order of their ids. */
export function packTiles(tiles, metadata, maxZoom) {
  const { entries, contents, size } = placeTiles(tiles);
  const { directory, leaves } = makeDirectories(entries);
  const description = gzipSync(JSON.stringify(metadata), { level: 9 });

  const descriptionStart = headerSize + directory.length;
  const leavesStart = descriptionStart + description.length;
  const tilesStart = leavesStart + leaves.length;
  const header = Buffer.alloc(headerSize);
  header.write('PMTiles');
  header[7] = 3;
  const sections = [
    headerSize,
    directory.length,
    descriptionStart,
    description.length,
    leavesStart,
    leaves.length,
    tilesStart,
    size,
  ];
  const counts = [tiles.length, entries.length, contents.length];
  for (const [index, value] of [...sections, ...counts].entries()) {
    header.writeBigUInt64LE(BigInt(value), 8 + 8 * index);
  }
  header.set([1, gzipped, gzipped, vectorTiles, 0, maxZoom], 96);
  const bounds = [-180, -85.0511287, 180, 85.0511287];
  for (const [index, degrees] of bounds.entries()) header.writeInt32LE(Math.round(degrees * 1e7), 102 + 4 * index);
  return Buffer.concat([header, directory, description, leaves, ...contents]);
}

function makeDirectories(entries) {
  const directory = packDirectory(entries);
  if (directory.length <= largestDirectory) return { directory, leaves: Buffer.alloc(0) };
  const leaves = [];
  const root = [];
  for (let start = 0, offset = 0; start < entries.length; start += leafSize) {
    const leaf = packDirectory(entries.slice(start, start + leafSize));
    root.push({ id: entries[start].id, run: 0, offset, length: leaf.length }); // a run of 0 marks a leaf
    leaves.push(leaf);
    offset += leaf.length;
  }
  return { directory: packDirectory(root), leaves: Buffer.concat(leaves) };
}

const packDirectory = (entries) => gzipSync(encodeDirectory(entries), { level: 9 });

/** Equal tiles, such as those of the open sea, are stored once, and a row of them takes one entry. */
function placeTiles(tiles) {
  const places = new Map();
  const contents = [];
  const entries = [];
  let size = 0;
  for (const { id, data } of tiles) {
    const key = data.toString('latin1');
    if (!places.has(key)) {
      places.set(key, { offset: size, length: data.length });
      contents.push(data);
      size += data.length;
    }
    const place = places.get(key);
    const previous = entries.at(-1);
    if (previous?.offset === place.offset && previous.id + previous.run === id) previous.run++;
    else entries.push({ id, run: 1, ...place });
  }
  return { entries, contents, size };
}

/** Column by column: ids as differences, runs, lengths, and offsets, where 0 means "right after the previous". */
function encodeDirectory(entries) {
  const columns = [
    entries.map(({ id }, index) => id - (entries[index - 1]?.id ?? 0)),
    entries.map(({ run }) => run),
    entries.map(({ length }) => length),
    entries.map(({ offset }, index) => {
      const previous = entries[index - 1];
      return previous && offset === previous.offset + previous.length ? 0 : offset + 1;
    }),
  ];
  return Buffer.from([entries.length, ...columns.flat()].flatMap(encodeNumber));
}

/** Seven bits a byte, the lowest first; the eighth says that more follow. */
function encodeNumber(number) {
  const bytes = [];
  let rest = number;
  for (; rest > 127; rest = Math.floor(rest / 128)) bytes.push((rest % 128) | 128);
  return [...bytes, rest];
}
