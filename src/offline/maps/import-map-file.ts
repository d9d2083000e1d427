/** Imports an offline map that the user has as a file. */
import { loadOfflineArchives } from '../../archives/archive-list';
import type { ArchiveRecord } from '../../archives/archive-record';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { pickFile } from '../../ui/pick-file';
import { showToast } from '../../ui/toasts';
import { checkStorageBeforeDownload } from '../areas/storage-check';
import { importPmtilesFile } from '../downloads/archive-import';
import { importMbtilesFile, type MbtilesImportProgress } from '../mbtiles/mbtiles';
import { revealArchive } from './archive-rows';
import { followWork, showArchiveStatus } from './archive-work';

/**
 * The last type is there for pickers that know neither ending. It also lets other files through,
 * so the importers have to cope with them.
 */
export const openOfflineMapImport = (): void =>
  pickFile('.pmtiles,.mbtiles,application/octet-stream', importArchiveFile);

/**
 * Goes by the name, not the content: "Ridge.MBTILES" counts. The room check and the choice of
 * importer share this test, so the space asked for fits the work that follows.
 */
const isMbtiles = (fileName: string): boolean => /\.mbtiles$/i.test(fileName);

/**
 * An MBTiles file is copied for SQLite, and its tiles once more into the archive. False when the user would rather not
 * start.
 */
export const hasRoomFor = ({ name, size }: Pick<File, 'name' | 'size'>): Promise<boolean> =>
  checkStorageBeforeDownload(isMbtiles(name) ? 2 * size : size, `"${name}"`);

/**
 * Asks for room, imports, reloads the lists, and only then points at the new row. A refusal and a
 * stop both end quietly; any failure inside the try is logged and shown.
 */
export async function importArchiveFile(file: File): Promise<void> {
  // Before the first toast, so that refusing leaves nothing on the screen. 300 MB of MBTiles asks
  // for 600 MB, and 300 MB of PMTiles for 300.
  if (!(await hasRoomFor(file))) return;
  const sizeStr = formatBytes(file.size);
  showToast(translateText('Importing {name} ({sizeStr})…', { name: file.name, sizeStr }), 4000);
  try {
    const record = await (isMbtiles(file.name) ? convertMbtiles(file) : copyPmtiles(file));
    // Undefined means that the user pressed Stop. followWork has taken its line away by then, and
    // the lists need no reload.
    if (!record) return;
    await loadOfflineArchives();
    // The row has to be on the page before it can be scrolled to, hence after the reload.
    revealArchive(record.id);
    const { name, size, minZoom, maxZoom } = record;
    const words = { name, v: formatBytes(size), minZoom, maxZoom };
    showToast(translateText('Imported "{name}" · {v} · z{minZoom}–{maxZoom}', words), 5000);
    tellSkippedTiles(record);
  } catch (error) {
    console.error('[archives] import failed', error);
    recordError(error, 'archive-import');
    const message = translateText('Import failed: {error}', { error: errorText(error) });
    // followWork removes its own line when it fails, so this text stands alone as the outcome
    // until the next work clears it.
    showArchiveStatus(message);
    showToast(message, { type: 'error', duration: 8000 });
  }
}

/** An MBTiles file may hold tiles that aren't on the earth. */
export function tellSkippedTiles({ name, sourceMeta }: ArchiveRecord): void {
  // Gives a count only for a map that came from MBTiles: dropped 3 gives 3. Without the mark, the
  // metadata or the number, the result is 0 or NaN, and both end the function on the next line. A
  // count left by another kind of source is thus not blamed on the map grid.
  const skipped = Number(sourceMeta?.fromMBTiles && sourceMeta.dropped);
  if (!skipped) return;
  const message = translatePlural(
    '"{name}" was imported without {n} tile that lies outside the map grid.',
    '"{name}" was imported without {n} tiles that lie outside the map grid.',
    skipped,
    { name },
  );
  showToast(message, { type: 'warn', duration: 8000 });
}

/**
 * Undefined when the user stops it. The signal is passed on to the importer, and followWork waits
 * until that has settled: pressing Stop doesn't by itself end this promise.
 */
function copyPmtiles(file: File): Promise<ArchiveRecord | undefined> {
  const sizeStr = formatBytes(file.size);
  return followWork(translateText('Copying {sizeStr}…', { sizeStr }), ({ stop, show }) => {
    const onProgress = (copied: number, total: number) => {
      // Guards the division below; until a total is known, the line keeps the text with the full
      // size.
      if (!total) return;
      const words = { pct: Math.floor((copied / total) * 100), v: formatBytes(copied), sizeStr };
      show(translateText('Copying… {pct}% ({v} / {sizeStr})', words));
    };
    return importPmtilesFile(file, onProgress, { stop });
  });
}

/**
 * Works like copyPmtiles, but its progress comes in phases and not as bytes.
 */
function convertMbtiles(file: File): Promise<ArchiveRecord | undefined> {
  const sizeStr = formatBytes(file.size);
  return followWork(translateText('Converting MBTiles → PMTiles…'), ({ stop, show }) => {
    const onProgress = (progress: MbtilesImportProgress) => {
      // The one phase that needs the file's size, and so the one that describeConversion can't
      // word.
      const isReading = progress.phase === 'reading';
      const text = isReading ? translateText('Reading {sizeStr}…', { sizeStr }) : describeConversion(progress);
      // Phases without words keep the previous text, as an empty one would leave only the Stop
      // button.
      if (text) show(text);
    };
    return importMbtilesFile(file, onProgress, { stop });
  });
}

/** Empty where there is nothing new to say. */
export function describeConversion(progress: MbtilesImportProgress): string {
  switch (progress.phase) {
    case 'converting': {
      // An unknown or zero total is left out: "Converting… 500 tiles" instead of "500 / 2,000
      // tiles".
      const v2 = progress.total ? ` / ${formatNumber(progress.total)}` : '';
      return translateText('Converting… {v}{v2} tiles', { v: formatNumber(progress.done), v2 });
    }
    case 'writing':
      return translateText('Writing archive… {v} tiles', { v: formatNumber(progress.written) });
    case 'finalizing':
      return translateText('Finalizing…');
    // The caller handles reading before it gets here, so an empty text for that phase is never
    // shown.
    default:
      return '';
  }
}
