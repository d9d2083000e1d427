/** Converts MBTiles files into saved archives, and archives into MBTiles files for other mapping tools. */

import type { Remote } from 'comlink';
import type { PMTiles } from 'pmtiles';
import { openArchiveReader } from '../../archives/archive-reader';
import {
  type ArchiveKind,
  type ArchiveMetadata,
  type ArchiveRecord,
  tileTypeNameOf,
} from '../../archives/archive-record';
import { saveNewArchive, tidyArchiveName } from '../../archives/new-archive';
import {
  type PmtilesProgress,
  type TileResult,
  tooManyBytes,
  writePmtilesArchive,
} from '../../archives/pmtiles-writer';
import { toStorageFullError } from '../../archives/storage-full-error';
import { isInGrid } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import { makeRandomId } from '../../core/random-id';
import { readArchiveTiles } from './archive-tiles';
import { refuseBrokenFile } from './broken-file';
import type { MbtilesRow, SqliteWorker } from './database-worker';
import { describeMbtiles } from './mbtiles-metadata';
import { withDatabase } from './with-database';

/** `total` counts the rows of the file's tiles, `done` those that were read. */
export type MbtilesImportProgress = { done: number; total: number } & (
  | { phase: 'reading' | 'converting' }
  | PmtilesProgress
  | { phase: 'done'; record: ArchiveRecord }
);

export type MbtilesExportProgress =
  { phase: 'exporting'; written: number; zoom: number } | { phase: 'finalizing'; written: number };

export type MbtilesImportOptions = { name?: string; bundled?: boolean; kind?: ArchiveKind; stop?: AbortSignal };

type Database = Remote<SqliteWorker>;

/** Tiles are counted from the north, the rows of an MBTiles file from the south. */
const flipRow = (zoom: number, row: number): number => 2 ** zoom - 1 - row;

/** Afterwards, the caller loads the list of archives again. */
export async function importMbtilesFile(
  file: File,
  onProgress?: (progress: MbtilesImportProgress) => void,
  options: MbtilesImportOptions = {},
): Promise<ArchiveRecord> {
  onProgress?.({ phase: 'reading', done: 0, total: 0 });
  await refuseBrokenFile(file);
  try {
    return await withDatabase((database) => convertDatabase(database, file, onProgress, options), options.stop);
  } catch (error) {
    throw String(error).includes('SQLITE_TOOBIG') ? new Error(tooManyBytes) : await toStorageFullError(error);
  }
}

async function convertDatabase(
  database: Database,
  file: File,
  onProgress: ((progress: MbtilesImportProgress) => void) | undefined,
  { name, bundled = false, kind = 'tiles' }: MbtilesImportOptions,
): Promise<ArchiveRecord> {
  const contents = await database.openFile(file);
  const {
    name: ownName,
    format,
    vectorLayers,
    tileCompression,
    bounds,
    tileBounds,
    ...description
  } = describeMbtiles(contents);
  const { minZoom, maxZoom, tileType } = description;
  const rows = { done: 0, total: contents.rowCount };
  const countRow = () => {
    rows.done++;
    if (rows.done % 256 === 0) onProgress?.({ phase: 'converting', ...rows });
  };

  const id = makeRandomId();
  const archiveName =
    tidyArchiveName(name || ownName || file.name.replace(/\.mbtiles$/i, '')) || `MBTiles ${id.slice(0, 6)}`;
  const record = await saveNewArchive(id, async ({ handle }) => {
    const { totalSize, written, dropped, unique } = await writePmtilesArchive(handle, {
      ...description,
      name: archiveName,
      tileSource: readTiles(database, countRow),
      tileCompression,
      mostTileBytes: file.size,
      bounds,
      center: { zoom: Math.floor((minZoom + maxZoom) / 2) },
      extraMetadata: vectorLayers && {
        vector_layers: vectorLayers,
        bounds: [bounds.minLon, bounds.minLat, bounds.maxLon, bounds.maxLat],
        minzoom: minZoom,
        maxzoom: maxZoom,
      },
      onProgress: (progress) => onProgress?.({ ...progress, ...rows }),
    });
    return {
      ...description,
      ...bounds,
      name: archiveName,
      size: totalSize,
      tileTypeName: tileTypeNameOf(tileType),
      sourceMeta: {
        ...{ fromMBTiles: true, format, planned: rows.total, written, dropped, unique },
        ...(tileBounds && { tileBounds }),
      },
      bundled,
      kind,
    };
  });
  onProgress?.({ phase: 'done', ...rows, record });
  return record;
}

/** While some rows are written, the worker reads the next. A tile outside the grid is handed over without its data. */
async function* readTiles(database: Database, countRow: () => void): AsyncGenerator<TileResult> {
  let next = database.readRows();
  for (let rows = await next; rows.length > 0; rows = await next) {
    next = database.readRows();
    next.catch(() => {}); // told when its turn comes
    for (const { zoom, column, row, data } of rows) {
      countRow();
      const tile = { z: zoom, x: column, y: flipRow(zoom, row) };
      if (data) yield { ...tile, data: isInGrid(tile) ? data : null };
    }
  }
}

export async function exportArchiveToMbtiles(
  id: string,
  onProgress?: (progress: MbtilesExportProgress) => void,
  stop?: AbortSignal,
): Promise<{ blob: Blob; written: number; unreadable: number; record: ArchiveRecord }> {
  const { record, pmtiles } = await openArchiveReader(id);
  try {
    return await withDatabase(async (database) => {
      await database.create(await listMetadata(record, pmtiles));
      const { written, unreadable } = await copyTiles(pmtiles, database, onProgress);
      onProgress?.({ phase: 'finalizing', written });
      return { blob: await database.takeFile(), written, unreadable, record };
    }, stop);
  } catch (error) {
    throw await toStorageFullError(error);
  }
}

async function listMetadata(record: ArchiveRecord, pmtiles: PMTiles): Promise<[name: string, value: string][]> {
  const isVector = record.tileTypeName === 'mvt';
  const metadata = isVector ? ((await pmtiles.getMetadata().catch(() => null)) as ArchiveMetadata | null) : null;
  const rows: [string, unknown][] = [
    ['name', record.name || 'QUARLITH export'],
    ['format', isVector ? 'pbf' : record.tileTypeName],
    ['bounds', [record.minLon, record.minLat, record.maxLon, record.maxLat].join(',')],
    ['minzoom', record.minZoom],
    ['maxzoom', record.maxZoom],
    ['type', 'baselayer'],
    ['attribution', record.attribution],
  ];
  if (metadata?.vector_layers) rows.push(['json', JSON.stringify({ vector_layers: metadata.vector_layers })]);
  return rows.map(([name, value]) => [name, String(value ?? '')]);
}

/** Tiles that can't be read are left out. */
async function copyTiles(
  pmtiles: PMTiles,
  database: Database,
  onProgress?: (progress: MbtilesExportProgress) => void,
): Promise<{ written: number; unreadable: number }> {
  let written = 0;
  let unreadable = 0;
  let rows: MbtilesRow[] = [];
  /** While some rows are written, the next are read. */
  let lastWrite = Promise.resolve();
  const send = async () => {
    await lastWrite;
    lastWrite = database.addRows(rows);
    lastWrite.catch(() => {}); // told by the next call
    rows = [];
  };
  for await (const { z, x, y, data } of readArchiveTiles(pmtiles)) {
    if (!data) {
      unreadable++;
      continue;
    }
    rows.push({ zoom: z, column: x, row: flipRow(z, y), data });
    written++;
    if (written % 128 === 0) {
      onProgress?.({ phase: 'exporting', written, zoom: z });
      await send();
    }
  }
  await send();
  await lastWrite;
  if (unreadable > 0) {
    const failure = new Error(`${unreadable} tiles could not be read`);
    if (written === 0) throw failure;
    recordError(failure, 'mbtiles-export', 'warn');
  }
  return { written, unreadable };
}
