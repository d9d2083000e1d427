/**
 * SQLite, in a worker of its own: its calls don't return before the disk has answered. The database is a file in a
 * private folder of the browser, so that memory doesn't grow with it.
 */
import type sqliteModule from '@sqlite.org/sqlite-wasm';
import type { Database, PreparedStatement, SAHPoolUtil, Sqlite3Static } from '@sqlite.org/sqlite-wasm';
import { expose, transfer } from 'comlink';
import type { Bytes } from '../../archives/join-bytes';
import { moduleState } from '../../core/module-state';

/** As in the file: rows are counted from the south. */
export type MbtilesRow = { zoom: number; column: number; row: number; data: Bytes | null };

export type TileExtent = [minColumn: number, maxColumn: number, minRow: number, maxRow: number];

export type MbtilesContents = {
  metadata: [name: string, value: string | null][];
  rowCount: number;
  /** Of the tiles; null when there are none. */
  minZoom: number | null;
  maxZoom: number | null;
  /** The outermost tiles of the highest zoom. */
  extent: TileExtent | null;
  isGzipped: boolean;
};

const engineFolder = '/vendor/sqlite/';
const chunkSize = 4 * 1024 * 1024;
const maxRows = 256;
const maxMetadata = 1000;
/** What a tile takes up in the file at least, also one that repeats another. */
const leastRowSize = 4;

const state = moduleState(() => ({
  engine: undefined as Sqlite3Static | undefined,
  pool: undefined as SAHPoolUtil | undefined,
  database: undefined as Database | undefined,
  rows: undefined as PreparedStatement | undefined,
  isAtEnd: false,
  /** What the storage said: SQLite itself only tells of an input or output error. */
  storageFailure: undefined as unknown,
}));

async function loadEngine(): Promise<Sqlite3Static> {
  const noteFailure = (_place: string, error: unknown) => {
    state.storageFailure = error;
  };
  const disable = { vfs: { opfs: true, 'opfs-wl': true, kvvfs: true } };
  Object.assign(globalThis, { sqlite3ApiConfig: { error: noteFailure, warn: () => {}, disable } });
  try {
    const engine = await import(/* @vite-ignore */ `${engineFolder}index.mjs`);
    return await (engine.default as typeof sqliteModule)();
  } catch (cause) {
    throw new Error(`The SQLite engine failed to load. Check the folder ${engineFolder}`, { cause });
  }
}

function openDatabase(): Database {
  if (!state.pool) throw new Error('no folder for the database');
  state.database = new state.pool.OpfsSAHPoolDb('/database');
  return state.database;
}

const currentDatabase = (): Database => state.database ?? openDatabase();

function readMetadata(database: Database): MbtilesContents['metadata'] {
  try {
    return database.selectArrays(
      `SELECT name, value FROM metadata LIMIT ${maxMetadata}`,
    ) as MbtilesContents['metadata'];
  } catch {
    return []; // some files have none
  }
}

/** Tiles elsewhere are skipped. */
const isInGrid = `zoom_level BETWEEN 0 AND 26
  AND tile_column BETWEEN 0 AND (1 << zoom_level) - 1 AND tile_row BETWEEN 0 AND (1 << zoom_level) - 1`;

/** A view can make up a tile that is larger than the file, and than the memory. */
function limitTiles(database: Database, fileSize: number): void {
  const { capi } = state.engine as Sqlite3Static;
  if (database.pointer) capi.sqlite3_limit(database.pointer, capi.SQLITE_LIMIT_LENGTH, fileSize);
}

/** "tiles" may be a view that makes up its rows, and never ends. */
function countTiles(database: Database, fileSize: number) {
  const limit = Math.ceil(fileSize / leastRowSize);
  const counts = `SELECT COUNT(*), MIN(zoom), MAX(zoom)
    FROM (SELECT CASE WHEN ${isInGrid} THEN zoom_level END AS zoom FROM tiles LIMIT ?)`;
  const [rowCount, minZoom, maxZoom] = database.selectArray(counts, [limit]) as [number, number | null, number | null];
  if (rowCount === limit) throw new Error('This MBTiles file is damaged: it lists more tiles than it can hold.');
  return { rowCount, minZoom, maxZoom };
}

const isGzip = (data: unknown): boolean => data instanceof Uint8Array && data[0] === 31 && data[1] === 139;

const sqlite = {
  /** The folder is for this database alone. */
  async start(folder: string): Promise<void> {
    const engine = await loadEngine();
    state.engine = engine;
    state.pool = await engine.installOpfsSAHPoolVfs({ directory: folder, initialCapacity: 2 });
  },

  async openFile(file: Blob): Promise<MbtilesContents> {
    let position = 0;
    await state.pool?.importDb('/database', async () => {
      if (position >= file.size) return undefined;
      const chunk = await file.slice(position, position + chunkSize).arrayBuffer();
      position += chunk.byteLength;
      return new Uint8Array(chunk);
    });
    const database = openDatabase();
    limitTiles(database, file.size);
    if (!database.selectValue("SELECT 1 FROM sqlite_schema WHERE name = 'tiles' COLLATE NOCASE")) {
      throw new Error('This file has no map tiles: it is a database without a "tiles" table.');
    }
    const { rowCount, minZoom, maxZoom } = countTiles(database, file.size);
    const edges = `SELECT MIN(tile_column), MAX(tile_column), MIN(tile_row), MAX(tile_row) FROM tiles
      WHERE zoom_level = ? AND ${isInGrid}`;
    return {
      metadata: readMetadata(database),
      rowCount,
      minZoom,
      maxZoom,
      extent: maxZoom === null ? null : (database.selectArray(edges, [maxZoom]) as TileExtent),
      isGzipped: isGzip(database.selectValue('SELECT tile_data FROM tiles LIMIT 1')),
    };
  },

  /** The next rows, in the order of the table. None at its end. */
  readRows(): MbtilesRow[] {
    state.rows ??= currentDatabase().prepare(
      'SELECT zoom_level, tile_column, tile_row, CAST(tile_data AS BLOB) FROM tiles',
    );
    const rows: MbtilesRow[] = [];
    for (let size = 0; size < chunkSize && rows.length < maxRows; ) {
      state.isAtEnd ||= !state.rows.step(); // a further step would start again
      if (state.isAtEnd) break;
      const [zoom, column, row, data] = state.rows.get([]) as [number, number, number, Bytes | null];
      rows.push({ zoom: Number(zoom), column: Number(column), row: Number(row), data }); // large ones come as BigInt
      size += data?.length ?? 0;
    }
    return transfer(
      rows,
      rows.flatMap(({ data }) => data?.buffer ?? []),
    );
  },

  create(metadata: [name: string, value: string][]): void {
    const database = openDatabase();
    database.exec([
      'PRAGMA journal_mode=OFF;',
      'PRAGMA page_size=16384;', // tiles fill them better than the usual 4 KiB, and with fewer writes
      'CREATE TABLE metadata (name TEXT, value TEXT);',
      'CREATE TABLE tiles (zoom_level INTEGER, tile_column INTEGER, tile_row INTEGER, tile_data BLOB);',
      'CREATE UNIQUE INDEX tile_index ON tiles (zoom_level, tile_column, tile_row);',
      'BEGIN;',
    ]);
    for (const bind of metadata) database.exec('INSERT INTO metadata (name, value) VALUES (?, ?)', { bind });
    state.rows = database.prepare(
      'INSERT OR REPLACE INTO tiles (zoom_level, tile_column, tile_row, tile_data) VALUES (?, ?, ?, ?)',
    );
  },

  addRows(rows: MbtilesRow[]): void {
    try {
      for (const { zoom, column, row, data } of rows) state.rows?.bind([zoom, column, row, data]).stepReset();
    } catch (error) {
      throw state.storageFailure ?? error;
    }
  },

  /** The finished file. The browser keeps large ones on the disk. */
  async takeFile(): Promise<Blob> {
    state.rows?.finalize();
    const database = currentDatabase();
    try {
      database.exec('COMMIT');
    } catch (error) {
      throw state.storageFailure ?? error;
    }
    const pages = database.prepare('SELECT data FROM sqlite_dbpage');
    const stream = new ReadableStream<Uint8Array>({
      pull(controller) {
        if (pages.step()) controller.enqueue(pages.get(0) as Uint8Array);
        else controller.close();
      },
    });
    const headers = { 'Content-Type': 'application/octet-stream' };
    return new Response(stream, { headers }).blob();
  },

  /** Deletes the folder. */
  async close(): Promise<void> {
    state.rows?.finalize();
    state.database?.close();
    await state.pool?.removeVfs();
  },
};

export type SqliteWorker = typeof sqlite;

expose(sqlite);
