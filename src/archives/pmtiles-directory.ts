/** The directories of a PMTiles archive (version 3): which tile is where in the file. */
import { joinBytes } from './join-bytes';

export type DirectoryEntry = {
  tileId: number;
  /** How many tiles in a row have this content; 0 when the entry points to another directory. */
  runLen: number;
  /** From the start of the tile data, or of the leaf directories. */
  offset: number;
  length: number;
};

/** Numbers beyond 32 bits occur, so there is no bit arithmetic. */
export function writeVarint(bytes: number[], value: number): void {
  if (value < 0) throw new Error('varint < 0');
  let rest = value;
  while (rest >= 128) {
    bytes.push((rest % 128) + 128);
    rest = Math.floor(rest / 128);
  }
  bytes.push(rest);
}

export function encodeDirectory(entries: readonly DirectoryEntry[]): Uint8Array<ArrayBuffer> {
  const bytes: number[] = [];
  writeVarint(bytes, entries.length);
  let lastId = 0;
  for (const { tileId } of entries) {
    writeVarint(bytes, tileId - lastId);
    lastId = tileId;
  }
  for (const { runLen } of entries) writeVarint(bytes, runLen);
  for (const { length } of entries) writeVarint(bytes, length);
  let end = -1; // no content ends before the first
  for (const { offset, length } of entries) {
    writeVarint(bytes, offset === end ? 0 : offset + 1);
    end = offset + length;
  }
  return new Uint8Array(bytes);
}

/** Joins neighbouring tiles with one content. The entries are in the order of their tiles. */
export function mergeRuns(entries: readonly DirectoryEntry[]): DirectoryEntry[] {
  const merged: DirectoryEntry[] = [];
  for (const entry of entries) {
    const last = merged.at(-1);
    const continues =
      last?.offset === entry.offset && last.length === entry.length && last.tileId + last.runLen === entry.tileId;
    if (continues) last.runLen += entry.runLen;
    else merged.push({ ...entry });
  }
  return merged;
}

/** One directory when it fits into the limit; else a root of entries that point to leaf directories. */
export function buildPmtilesDirectories(entries: readonly DirectoryEntry[], limit: number) {
  const single = encodeDirectory(entries);
  if (single.length <= limit) return { rootBytes: single, leavesBytes: new Uint8Array(), numLeaves: 0 };
  let leafSize = Math.max(4096, Math.ceil(entries.length / 3500));
  for (;;) {
    const directories = splitDirectory(entries, leafSize);
    if (directories.rootBytes.length <= limit || leafSize >= entries.length) return directories;
    leafSize *= 2;
  }
}

function splitDirectory(entries: readonly DirectoryEntry[], leafSize: number) {
  const root: DirectoryEntry[] = [];
  const leaves: Uint8Array<ArrayBuffer>[] = [];
  let offset = 0;
  for (let first = 0; first < entries.length; first += leafSize) {
    const leaf = encodeDirectory(entries.slice(first, first + leafSize));
    root.push({ tileId: entries[first].tileId, runLen: 0, offset, length: leaf.length });
    leaves.push(leaf);
    offset += leaf.length;
  }
  return { rootBytes: encodeDirectory(root), leavesBytes: joinBytes(leaves), numLeaves: leaves.length };
}
