import { PMTiles } from 'pmtiles';
import { expect, test, vi } from 'vitest';
import { MemoryFile } from '../testing/archive-files';
import type { GatheredStream, PositionedWrite } from './gathered-stream';
import type { Bytes } from './join-bytes';
import { type PmtilesWriteOptions, type TileResult, writePmtilesArchive } from './pmtiles-writer';

const bounds = { minLat: 45, minLon: 7, maxLat: 46, maxLon: 8 };

async function* stream(tiles: Iterable<TileResult>) {
  yield* tiles;
}

async function write(tiles: Iterable<TileResult>, options: Partial<PmtilesWriteOptions> = {}, file = new MemoryFile()) {
  const result = await writePmtilesArchive(file, {
    tileSource: stream(tiles),
    tileType: 2,
    minZoom: 0,
    maxZoom: 10,
    bounds,
    ...options,
  });
  return { file, result, reader: new PMTiles(file.source) };
}

const bytes = (text: string): Bytes => new TextEncoder().encode(text);

const readText = async (reader: PMTiles, { z, x, y }: TileResult) => {
  const tile = await reader.getZxy(z, x, y);
  return tile && new TextDecoder().decode(tile.data);
};

test('an archive of many tiles in any order is read back tile for tile, through leaf directories', async () => {
  const tiles: TileResult[] = [];
  for (let x = 0; x < 90; x++) {
    // Every 7th column repeats one content, every 11th tile is missing.
    for (let y = 0; y < 90; y++) {
      const data = (x * 90 + y) % 11 === 0 ? null : bytes(x % 7 === 0 ? 'sea' : `${x}/${y}`.repeat(1 + (y % 5)));
      tiles.push({ z: 10, x, y, data });
    }
  }
  const { file, result, reader } = await write(tiles);
  const readBack = await Promise.all(tiles.map((tile) => readText(reader, tile)));
  expect(readBack).toEqual(tiles.map(({ data }) => (data?.length ? new TextDecoder().decode(data) : undefined)));
  const present = tiles.filter(({ data }) => data);
  expect(result).toMatchObject({
    written: present.length,
    dropped: tiles.length - present.length,
    totalSize: file.size,
  });
  expect(result.entries).toBeGreaterThan(5000);
  const header = await reader.getHeader();
  expect(header).toMatchObject({
    leafDirectoryOffset: 81_920 + result.tileDataLen,
    numAddressedTiles: result.written,
    numTileEntries: result.entries,
    numTileContents: result.unique,
    clustered: false,
  });
  expect(header.leafDirectoryLength).toBeGreaterThan(0);
}, 60_000);

test('a content is stored once, and neighbours that share it are one entry', async () => {
  const sea = [
    { z: 1, x: 0, y: 0, data: bytes('sea') },
    { z: 1, x: 0, y: 1, data: bytes('sea') },
    { z: 1, x: 1, y: 0, data: bytes('sea') },
  ];
  const { result, reader } = await write(sea);
  expect(result).toEqual({ entries: 2, written: 3, dropped: 0, unique: 1, tileDataLen: 3, totalSize: 81_923 });
  for (const tile of sea) expect(await readText(reader, tile)).toBe('sea');
  expect(await reader.getZxy(1, 1, 1)).toBeUndefined();
});

/** Keeps what it is given instead of a copy. */
class UncopiedFile extends MemoryFile {
  createWritable = async () => {
    let end = 0;
    const write = async (chunk: Bytes | PositionedWrite) => {
      const { data, position = end } = chunk instanceof Uint8Array ? { data: chunk } : chunk;
      await this.write(position, data);
      end = position + data.length;
    };
    const seek = async (position: number) => {
      end = position;
    };
    return { write, seek, close: async () => {}, abort: async () => {} } as unknown as GatheredStream;
  };
}

test('contents beyond 4 GB are found', async () => {
  const gigabyte = new Uint8Array(2 ** 30); // never touched, so it takes no memory
  let count = 0;
  vi.spyOn(crypto.subtle, 'digest').mockImplementation(async () => new Uint8Array(20).fill(count++).buffer);
  const large = [0, 1, 2, 3].map((y) => ({ z: 2, x: 0, y, data: gigabyte }));
  const last = { z: 2, x: 3, y: 3, data: bytes('far') };
  const { result, reader } = await write(
    [...large, last, { z: 2, x: 3, y: 0, data: bytes('farther') }],
    {},
    new UncopiedFile(),
  );
  expect(result.tileDataLen).toBe(2 ** 32 + 10);
  expect(await readText(reader, last)).toBe('far');
  expect(await readText(reader, { z: 2, x: 3, y: 0 })).toBe('farther');
});

test('header and metadata say what the caller said', async () => {
  const { reader } = await write([], {
    tileType: 1,
    tileCompression: 2,
    name: 'Grüne Alp',
    center: { zoom: 5 },
    extraMetadata: { schema: 'shortbread', format: 'pbf' },
  });
  expect(await reader.getHeader()).toMatchObject({
    ...bounds,
    tileType: 1,
    tileCompression: 2,
    minZoom: 0,
    maxZoom: 10,
    centerZoom: 5,
    centerLon: 7.5,
    centerLat: 45.5,
    rootDirectoryLength: 1,
    tileDataLength: 0,
    clustered: true,
  });
  expect(await reader.getMetadata()).toEqual({
    name: 'Grüne Alp',
    attribution: '',
    format: 'pbf',
    schema: 'shortbread',
  });
});

test('metadata that would not fit is refused before the file is touched', async () => {
  const emptyLength = JSON.stringify({ name: '', attribution: '', format: 'png' }).length;
  await expect(write([], { name: 'n'.repeat(65_536 - emptyLength) })).resolves.toBeTruthy();
  const createWritable = vi.fn();
  const options = { tileSource: stream([]), tileType: 2, minZoom: 0, maxZoom: 0, bounds };
  const name = 'n'.repeat(65_537 - emptyLength);
  await expect(writePmtilesArchive({ createWritable }, { ...options, name })).rejects.toThrow(
    'archive metadata is 65537 bytes, over the 65536 reserved',
  );
  expect(createWritable).not.toHaveBeenCalled();
});

test('a failure of the source or the storage drops the file and is passed on', async () => {
  const full = new DOMException('', 'QuotaExceededError');
  const options = { tileType: 2, minZoom: 0, maxZoom: 0, bounds };
  const tile = { z: 0, x: 0, y: 0, data: bytes('a') };

  const unread = new MemoryFile();
  async function* failing() {
    yield tile;
    throw full;
  }
  await expect(writePmtilesArchive(unread, { ...options, tileSource: failing() })).rejects.toBe(full);

  const unwritten = new MemoryFile();
  unwritten.write = async () => Promise.reject(full);
  await expect(writePmtilesArchive(unwritten, { ...options, tileSource: stream([tile]) })).rejects.toBe(full);
  expect([unread.outcome, unwritten.outcome]).toEqual(['aborted', 'aborted']);
});

test('progress is told after every 16th tile and at the end', async () => {
  const onProgress = vi.fn();
  const tiles = Array.from({ length: 40 }, (_, x) => ({ z: 6, x, y: 0, data: x === 3 ? null : bytes(`${x % 2}`) }));
  await write(tiles, { onProgress });
  expect(onProgress.mock.calls.map(([progress]) => Object.values(progress))).toEqual([
    ['writing', 16, 1, 2],
    ['writing', 32, 1, 2],
    ['finalizing', 39, 1, 2],
  ]);
});
