import type sqliteModule from '@sqlite.org/sqlite-wasm';
import type { Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { checkArchive } from '../../archives/archive-check';
import { listPrivateArchiveFiles } from '../../archives/archive-files';
import { listArchives } from '../../archives/archive-list';
import { openArchiveReader } from '../../archives/archive-reader';
import { tileAreaOf } from '../../archives/archive-record';
import { archiveStore } from '../../archives/offline-stores';
import { removeArchiveFiles } from '../../testing/archive-files';
import { eventually } from '../../testing/eventually';
import { removeLeftDatabases } from './left-databases';
import { exportArchiveToMbtiles, importMbtilesFile, type MbtilesImportProgress } from './mbtiles';

let sqlite: Sqlite3Static;

beforeAll(async () => {
  const address = '/vendor/sqlite/index.mjs';
  sqlite = await ((await import(/* @vite-ignore */ address)).default as typeof sqliteModule)();
});

beforeEach(async () => {
  await archiveStore.clear();
  await removeArchiveFiles();
});

type Tile = [zoom: number, column: number, row: number, data: Uint8Array | null];

const bytes = (text: string) => new TextEncoder().encode(text);
const tilesTable = 'CREATE TABLE tiles (zoom_level INTEGER, tile_column INTEGER, tile_row INTEGER, tile_data BLOB);';
const metadataTable = 'CREATE TABLE metadata (name TEXT, value TEXT);';

const endlessView = `CREATE VIEW tiles AS WITH n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n)
  SELECT 10 AS zoom_level, i % 1024 AS tile_column, 0 AS tile_row, x'00' AS tile_data FROM n;`;

/** 2 MB of tiles, each different. */
const manyTiles = `CREATE VIEW tiles AS WITH n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n LIMIT 2000)
  SELECT 10 AS zoom_level, i AS tile_column, 0 AS tile_row, randomblob(1000) AS tile_data FROM n;`;

/** One that would fill the memory before it could be counted. */
const hugeTile = `CREATE VIEW tiles AS
  SELECT 0 AS zoom_level, 0 AS tile_column, 0 AS tile_row, zeroblob(900000000) AS tile_data;`;

function makeMbtiles(
  tiles: Tile[],
  metadata: Record<string, string> = {},
  { tables = tilesTable + metadataTable, name = 'alps_north-2024.mbtiles' } = {},
): File {
  const database = new sqlite.oo1.DB(':memory:');
  database.exec(tables);
  for (const bind of tiles) database.exec('INSERT INTO tiles VALUES (?, ?, ?, ?)', { bind });
  for (const bind of Object.entries(metadata)) database.exec('INSERT INTO metadata VALUES (?, ?)', { bind });
  const content = sqlite.capi.sqlite3_js_db_export(database);
  database.close();
  return new File([content as Uint8Array<ArrayBuffer>], name);
}

/** Through SQLite's own functions, as another program would. */
async function readDatabase(blob: Blob) {
  const { capi, oo1, wasm } = sqlite;
  const content = new Uint8Array(await blob.arrayBuffer());
  const database = new oo1.DB(':memory:');
  const flags = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_RESIZEABLE;
  const pointer = wasm.allocFromTypedArray(content);
  database.checkRc(
    capi.sqlite3_deserialize(database.pointer ?? 0, 'main', pointer, content.length, content.length, flags),
  );
  const answer = {
    integrity: database.selectValue('PRAGMA integrity_check'),
    schema: database.selectValues('SELECT sql FROM sqlite_schema'),
    metadata: database.selectArrays('SELECT name, value FROM metadata'),
    tiles: database.selectArrays('SELECT * FROM tiles ORDER BY 1, 2, 3'),
  };
  database.close();
  return answer;
}

async function listLeftFiles(): Promise<string[]> {
  const root = await navigator.storage.getDirectory();
  const parent = await root.getDirectoryHandle('mbtiles-databases', { create: true });
  const names = (await listPrivateArchiveFiles()).map(({ name }) => name);
  for await (const name of parent.keys()) names.push(name);
  return names;
}

async function gzip(text: string): Promise<Uint8Array> {
  const stream = new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'));
  return new Uint8Array(await new Response(stream).arrayBuffer());
}

const readTile = async (id: string, z: number, x: number, y: number): Promise<string> =>
  new TextDecoder().decode((await (await openArchiveReader(id)).pmtiles.getZxy(z, x, y))?.data);

test('a file becomes an archive, and the archive a file with the same tiles', async () => {
  const tiles: Tile[] = [
    [3, 0, 0, bytes('south')],
    [3, 1, 7, bytes('north')],
    [3, 2, 7, bytes('north')],
    [3, 4, 4, null],
  ];
  const metadata = { format: 'jpg', bounds: '-180,-85,0.5,85', attribution: '© Someone' };
  const phases: MbtilesImportProgress[] = [];
  const record = await importMbtilesFile(makeMbtiles(tiles, metadata), (progress) => phases.push(progress));

  expect(record).toMatchObject({
    name: 'alps north 2024',
    tileType: 3,
    minZoom: 3,
    maxZoom: 3,
    minLon: -180,
    maxLon: 0.5,
    attribution: '© Someone',
    sourceMeta: { fromMBTiles: true, format: 'jpg', planned: 4, written: 3, dropped: 0, unique: 2 },
    bundled: false,
    kind: 'tiles',
  });
  expect(await listArchives()).toEqual([record]);
  expect(phases.map(({ phase, done, total }) => [phase, done, total])).toEqual([
    ['reading', 0, 0],
    ['finalizing', 4, 4],
    ['done', 4, 4],
  ]);
  expect(await readTile(record.id, 3, 0, 7)).toBe('south');

  const { blob, written } = await exportArchiveToMbtiles(record.id);
  expect([blob.type, written]).toEqual(['application/octet-stream', 3]);
  expect(await readDatabase(blob)).toEqual({
    integrity: 'ok',
    schema: [
      'CREATE TABLE metadata (name TEXT, value TEXT)',
      'CREATE TABLE tiles (zoom_level INTEGER, tile_column INTEGER, tile_row INTEGER, tile_data BLOB)',
      'CREATE UNIQUE INDEX tile_index ON tiles (zoom_level, tile_column, tile_row)',
    ],
    metadata: [
      ['name', 'alps north 2024'],
      ['format', 'jpeg'],
      ['bounds', '-180,-85,0.5,85'],
      ['minzoom', '3'],
      ['maxzoom', '3'],
      ['type', 'baselayer'],
      ['attribution', '© Someone'],
    ],
    tiles: tiles.slice(0, 3),
  });
  expect(await listLeftFiles()).toEqual([record.fileName]);
});

test('gzipped vector tiles keep their compression in the archive and lose it in the file', async () => {
  const layers = { vector_layers: [{ id: 'water', fields: {} }] };
  const file = makeMbtiles([[0, 0, 0, await gzip('tile')]], { format: 'pbf', json: JSON.stringify(layers) });
  const record = await importMbtilesFile(file, undefined, { name: 'Lakes', kind: 'dem', bundled: true });
  expect(record).toMatchObject({ name: 'Lakes', tileType: 1, kind: 'dem', bundled: true });
  const { pmtiles } = await openArchiveReader(record.id);
  expect((await pmtiles.getHeader()).tileCompression).toBe(2);
  expect(await pmtiles.getMetadata()).toMatchObject({ ...layers, minzoom: 0, maxzoom: 0 });
  expect(await readTile(record.id, 0, 0, 0)).toBe('tile');

  const { metadata, tiles } = await readDatabase((await exportArchiveToMbtiles(record.id)).blob);
  expect(metadata).toContainEqual(['format', 'pbf']);
  expect(metadata).toContainEqual(['json', JSON.stringify(layers)]);
  expect(tiles).toEqual([[0, 0, 0, bytes('tile')]]);
});

test('a file that does not tell its area is found by its tiles, and its check passes', async () => {
  const tiles: Tile[] = [
    [6, 33, 41, bytes('alps')],
    [7, 66, 82, bytes('near')],
  ];
  const record = await importMbtilesFile(makeMbtiles(tiles, { format: 'png' }));
  expect(record).toMatchObject({ minLon: -180, maxLon: 180 });
  const { minLat, minLon, maxLat, maxLon } = tileAreaOf(record);
  expect([minLon, maxLon]).toEqual([5.625, 8.4375]);
  expect([minLat, maxLat]).toEqual([expect.closeTo(45.089, 3), expect.closeTo(47.04, 3)]);
  expect(await checkArchive(record.id)).toMatchObject({ ok: true, probeTile: '6/33/22' });
});

test('an export tells how many tiles could not be read', async () => {
  const tiles: Tile[] = [
    [0, 0, 0, await gzip('tile')],
    [1, 0, 0, bytes('broken')],
  ];
  const { id } = await importMbtilesFile(makeMbtiles(tiles, { format: 'pbf' }));
  expect(await exportArchiveToMbtiles(id)).toMatchObject({ written: 1, unreadable: 1 });
});

test('many tiles are converted in steps, and two files at a time', async () => {
  const tiles = Array.from({ length: 600 }, (_, i): Tile => [7, i % 128, Math.floor(i / 128), bytes(`tile ${i}`)]);
  const files = ['one', 'two'].map((name) => makeMbtiles(tiles, { name }));
  const records = await Promise.all(files.map((file) => importMbtilesFile(file)));
  const written: number[] = [];
  const exports = await Promise.all(
    records.map(({ id }) => exportArchiveToMbtiles(id, (progress) => written.push(progress.written))),
  );
  expect(written.filter((count) => count === 128)).toHaveLength(2);
  for (const { blob } of exports) {
    const found = await readDatabase(blob);
    expect(found.integrity).toBe('ok');
    expect(found.tiles).toEqual(tiles.sort(([, a, b], [, c, d]) => a - c || b - d));
  }
});

test('a file that cannot be converted is refused with the reason, and leaves nothing behind', async () => {
  const tile: Tile = [0, 0, 0, new Uint8Array(20_000)];
  const whole = makeMbtiles([tile]);
  const cases: [file: File, reason: string][] = [
    [new File(['PMTiles'], 'a.mbtiles'), 'This is not an MBTiles file: it is not an SQLite database.'],
    [new File([], 'a.mbtiles'), 'This is not an MBTiles file: it is not an SQLite database.'],
    [new File([whole.slice(0, 50)], 'a.mbtiles'), 'This MBTiles file is cut short. Copy or download it again.'],
    [new File([whole.slice(0, -1)], 'a.mbtiles'), 'This MBTiles file is cut short. Copy or download it again.'],
    [
      makeMbtiles([], {}, { tables: metadataTable }),
      'This file has no map tiles: it is a database without a "tiles" table.',
    ],
    [makeMbtiles([], {}, { tables: endlessView }), 'it lists more tiles than it can hold'],
    [makeMbtiles([], {}, { tables: manyTiles }), 'its tiles take up more room than it has'],
    [makeMbtiles([], {}, { tables: hugeTile }), 'its tiles take up more room than it has'],
  ];
  for (const [file, reason] of cases) await expect(importMbtilesFile(file)).rejects.toThrow(reason);
  expect(await listArchives()).toEqual([]);
  expect(await listLeftFiles()).toEqual([]);
  await expect(exportArchiveToMbtiles('none')).rejects.toThrow('archive not found: none');
});

test('tiles outside the grid are left out and counted', async () => {
  const tiles: Tile[] = [
    [1, 0, 0, bytes('inside')],
    [1, 5, 0, bytes('column')],
    [1, 0, -1, bytes('row')],
    [40, 0, 0, bytes('zoom')],
    [1, 2 ** 60, 0, bytes('far')],
  ];
  const { id, sourceMeta, maxZoom } = await importMbtilesFile(makeMbtiles(tiles));
  expect(sourceMeta).toMatchObject({ written: 1, dropped: 4 });
  expect([maxZoom, await readTile(id, 1, 0, 1)]).toEqual([1, 'inside']);
});

test('a conversion can be stopped, also in a query that never ends', async () => {
  const never = `${metadataTable} CREATE VIEW tiles AS WITH n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n)
    SELECT 0 AS zoom_level, 0 AS tile_column, 0 AS tile_row, x'00' AS tile_data FROM n WHERE i < 0;`;
  const stop = new AbortController();
  const importing = importMbtilesFile(makeMbtiles([], {}, { tables: never }), undefined, { stop: stop.signal });
  setTimeout(() => stop.abort(), 1000);
  await expect(importing).rejects.toMatchObject({ name: 'AbortError' });

  const { id } = await importMbtilesFile(makeMbtiles([[0, 0, 0, bytes('tile')]]));
  await expect(exportArchiveToMbtiles(id, undefined, AbortSignal.abort())).rejects.toMatchObject({
    name: 'AbortError',
  });
  await eventually(async () => {
    await removeLeftDatabases();
    expect(await listLeftFiles()).toEqual([`${id}.pmtiles`]);
  });
});

test('a file without metadata or tiles is an archive without tiles', async () => {
  const record = await importMbtilesFile(makeMbtiles([], {}, { tables: tilesTable, name: '.mbtiles' }));
  expect(record).toMatchObject({ name: `MBTiles ${record.id.slice(0, 6)}`, minZoom: 0, maxZoom: 14, minLat: -85.0511 });
  expect((await exportArchiveToMbtiles(record.id)).written).toBe(0);
});

test('what a closed page left behind is deleted, and what is in use stays', async () => {
  const root = await navigator.storage.getDirectory();
  const parent = await root.getDirectoryHandle('mbtiles-databases', { create: true });
  for (const name of ['left', 'used']) await parent.getDirectoryHandle(name, { create: true });
  await navigator.locks.request('mbtiles-databases/used', removeLeftDatabases);
  expect(await listLeftFiles()).toEqual(['used']);
  await removeLeftDatabases();
  expect(await listLeftFiles()).toEqual([]);
});
