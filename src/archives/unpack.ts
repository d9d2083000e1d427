/** Unpacks parts of archives. They come from strangers, and two megabytes can hold gigabytes: so there is a limit. */
import { Compression } from 'pmtiles';
import { formatBytes } from '../core/format-bytes';
import { type Bytes, joinBytes } from './join-bytes';

/** For a directory: room for a million tiles, thirty times what a map of the whole world has in one. */
export const directoryLimit = 4 * 1024 * 1024;
/** For a tile or the metadata. */
export const contentLimit = 32 * 1024 * 1024;

const otherCompressions = new Map([
  [Compression.Brotli, 'Brotli'],
  [Compression.Zstd, 'Zstandard'],
]);

export function refuseCompression(compression: Compression): void {
  if (compression <= Compression.Gzip) return;
  const name = otherCompressions.get(compression) ?? 'an unknown method';
  throw new Error(`it is compressed with ${name}, which this app cannot unpack. Save it with gzip instead`);
}

export class TooLongError extends Error {}

export function refuseLongerThan(limit: number, length: number): void {
  if (length > limit)
    throw new TooLongError(`a part of it takes up more than ${formatBytes(limit)}, which no sound map needs`);
}

export const unpackUpTo =
  (limit: number) =>
  async (packed: ArrayBuffer, compression: Compression): Promise<ArrayBuffer> => {
    refuseCompression(compression);
    if (compression !== Compression.Gzip) return packed;
    const { writable, readable } = new DecompressionStream('gzip');
    // Handed over directly: a stream of the browser's own takes many times as long for a small tile.
    const input = writable.getWriter();
    for (const sent of [input.write(packed), input.close()]) sent.catch(() => {}); // the output tells it too
    return joinBytes(await readUpTo(limit, readable.getReader())).buffer;
  };

async function readUpTo(limit: number, output: ReadableStreamDefaultReader<Bytes>): Promise<Bytes[]> {
  const chunks: Bytes[] = [];
  let length = 0;
  try {
    for (let chunk = await output.read(); !chunk.done; chunk = await output.read()) {
      length += chunk.value.length;
      refuseLongerThan(limit, length);
      chunks.push(chunk.value);
    }
    return chunks;
  } catch (error) {
    output.cancel().catch(() => {}); // ends the unpacking
    throw error;
  }
}
