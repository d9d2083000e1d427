import { PMTiles } from 'pmtiles';
import { expect, test, vi } from 'vitest';
import { encodeDirectory } from '../../archives/pmtiles-directory';
import { type TileResult, writePmtilesArchive } from '../../archives/pmtiles-writer';
import { MemoryFile } from '../../testing/archive-files';
import { makeOddArchive, type OddArchive } from '../../testing/odd-archive';
import { type ArchiveTile, readArchiveTiles } from './archive-tiles';

const loop = encodeDirectory([{ tileId: 0, runLen: 0, offset: 0, length: 5 }]);

const openBytes = (content: Uint8Array<ArrayBuffer>): PMTiles =>
  new PMTiles({
    getKey: () => 'odd',
    getBytes: async (start, length) => ({ data: content.slice(start, start + length).buffer }),
  });

const bounds = { minLat: -85, minLon: -180, maxLat: 85, maxLon: 180 };

async function writeTiles(tiles: TileResult[]): Promise<PMTiles> {
  async function* tileSource() {
    yield* tiles;
  }
  const file = new MemoryFile();
  await writePmtilesArchive(file, { tileSource: tileSource(), tileType: 2, minZoom: 0, maxZoom: 7, bounds });
  return new PMTiles(file.source);
}

async function listTiles(archive: PMTiles): Promise<ArchiveTile[]> {
  const tiles: ArchiveTile[] = [];
  for await (const tile of readArchiveTiles(archive)) tiles.push(tile);
  return tiles.sort((a, b) => a.z - b.z || a.x - b.x || a.y - b.y);
}

test('every tile of an archive with leaf directories is found, repeated contents too, with few reads', async () => {
  const text = (x: number, y: number) => (x < 16 ? 'sea' : `${x}/${y}`);
  const tiles = Array.from({ length: 128 * 128 }, (_, i) => {
    const [x, y] = [Math.floor(i / 128), i % 128];
    return { z: 7, x, y, data: new TextEncoder().encode(text(x, y)) };
  });
  const archive = await writeTiles(tiles);
  const read = vi.spyOn(archive.source, 'getBytes');
  expect(await listTiles(archive)).toEqual(tiles);
  expect((await archive.getHeader()).leafDirectoryLength).toBeGreaterThan(0);
  expect(read.mock.calls.length).toBeLessThan(20);
});

test('a tile that cannot be read costs no other', async () => {
  const tiles = [0, 1, 2].map((x) => ({ z: 2, x, y: 0, data: new Uint8Array([x]) }));
  const archive = await writeTiles(tiles);
  const { source } = archive;
  const { tileDataOffset } = await archive.getHeader();
  const broken = tileDataOffset + 1;
  archive.source = {
    ...source,
    getBytes: async (start, length) => {
      if (start <= broken && broken < start + length) throw new Error('damaged');
      return source.getBytes(start, length);
    },
  };
  expect((await listTiles(archive)).map(({ data }) => data)).toEqual([tiles[0].data, null, tiles[2].data]);
});

test.each<[what: string, archive: OddArchive, count: number]>([
  ['a directory that names itself', { root: [{ tileId: 0, runLen: 0, offset: 0, length: 5 }], leaves: loop }, 0],
  ['a tile that is repeated beyond the zooms', { root: [{ tileId: 0, runLen: 2 ** 45, offset: 0, length: 4 }] }, 1],
])('%s comes to an end', async (_, archive, count) => {
  const content = await makeOddArchive(archive);
  expect(await listTiles(openBytes(content))).toHaveLength(count);
});

test('more tiles than the zooms can hold are refused', async () => {
  const again = Array.from({ length: 3 }, () => ({ tileId: 0, runLen: 1, offset: 0, length: 4 }));
  const content = await makeOddArchive({ root: again });
  await expect(listTiles(openBytes(content))).rejects.toThrow('more tiles than its zooms can hold');
});
