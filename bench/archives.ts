/** Writes and reads offline map archives with the app's own functions, on a page without a map. */
import type { AddProtocolAction } from 'maplibre-gl';
import { FileSource, PMTiles } from 'pmtiles';
import { archiveFolder, openPrivateFile } from '../src/archives/archive-files';
import { mountArchive, registerPmtilesProtocol } from '../src/archives/archive-reader';
import { tileTypeNameOf } from '../src/archives/archive-record';
import { saveNewArchive } from '../src/archives/new-archive';
import { type TileResult, writePmtilesArchive } from '../src/archives/pmtiles-writer';
import { createArchiveFile } from '../src/archives/write-files';
import { makeRandomId } from '../src/core/random-id';

const zoom = 16;
const corner = 30_000;
const area = { minLat: 10, minLon: -20, maxLat: 20, maxLon: -10 };
const runLength = 4 * 1024 * 1024;

/** Every tile is another part of it. */
const noise = new Uint8Array(runLength);
for (let start = 0; start < noise.length; start += 65_536)
  crypto.getRandomValues(noise.subarray(start, start + 65_536));

/** About 2 kB each, in the order in which a download asks for them. */
async function* makeTiles(count: number, atEnd?: () => Promise<void>): AsyncGenerator<TileResult> {
  const side = Math.ceil(Math.sqrt(count));
  for (let index = 0; index < count; index++) {
    const start = (index * 641) % (noise.length - 3000);
    const data = noise.subarray(start, start + 2000 + (index % 97));
    yield { z: zoom, x: corner + Math.floor(index / side), y: corner + (index % side), data };
  }
  await atEnd?.();
}

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

const writeTiles = (
  handle: Awaited<ReturnType<typeof createArchiveFile>>['handle'],
  tileSource: AsyncIterable<TileResult>,
) => writePmtilesArchive(handle, { tileSource, tileType: 2, minZoom: zoom, maxZoom: zoom, bounds: area });

const removeFile = async (name: string): Promise<void> => (await archiveFolder()).removeEntry(name);

const bench = {
  /** `atEnd` runs when all tiles are written and the file isn't finished. */
  async pack(count: number, atEnd?: () => Promise<void>): Promise<{ time: number; size: number }> {
    const { handle } = await createArchiveFile('packed.pmtiles');
    let size = 0;
    const packing = await time(async () => {
      size = (await writeTiles(handle, makeTiles(count, atEnd))).totalSize;
    });
    await removeFile('packed.pmtiles');
    return { time: packing, size };
  },

  /** The same bytes in long runs, through the browser's own stream. */
  async stream(size: number): Promise<number> {
    const file = await (await archiveFolder()).getFileHandle('stream', { create: true });
    const streaming = await time(async () => {
      const stream = await file.createWritable();
      for (let left = size; left > 0; left -= runLength) await stream.write(noise.subarray(0, left));
      await stream.close();
    });
    await removeFile('stream');
    return streaming;
  },

  /** Reads tiles as the renderer asks the app for them, and with the reader package alone, in turns. */
  async read(count: number, rounds: number): Promise<{ app: number; reader: number }[]> {
    const { id, fileName } = await saveNewArchive(makeRandomId(), async ({ handle }) => {
      const { totalSize: size } = await writeTiles(handle, makeTiles(count));
      const kind = { tileType: 2, tileTypeName: tileTypeNameOf(2), kind: 'tiles' as const, bundled: false };
      return { ...area, ...kind, size, name: 'Bench', attribution: '', minZoom: zoom, maxZoom: zoom };
    });
    const load = await new Promise<AddProtocolAction>((resolve) =>
      registerPmtilesProtocol({ addProtocol: (_scheme, action) => resolve(action) }),
    );
    const { tileUrl } = await mountArchive(id);
    const archive = new PMTiles(new FileSource(await openPrivateFile(fileName)));
    const side = Math.floor(Math.sqrt(count)) - 1; // the last column isn't full
    const readers = {
      app: (x: number, y: number) => load({ url: `${tileUrl}/${zoom}/${x}/${y}` }, new AbortController()),
      reader: (x: number, y: number) => archive.getZxy(zoom, x, y),
    };
    const readRound = (read: (x: number, y: number) => Promise<unknown>, round: number) =>
      time(async () => {
        for (let index = 0; index < 500; index++) {
          await read(corner + ((index * 7 + round * 13) % side), corner + ((index * 11) % side));
        }
      });
    const results = [];
    for (let round = 0; round < rounds; round++) {
      const result = { app: 0, reader: 0 };
      for (const name of round % 2 ? (['reader', 'app'] as const) : (['app', 'reader'] as const)) {
        result[name] = await readRound(readers[name], round);
      }
      results.push(result);
    }
    return results;
  },
};

Object.assign(globalThis, { archiveBench: bench });
