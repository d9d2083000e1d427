/** Imports an offline map that the user has as a file. */
import { loadOfflineArchives } from '../../archives/archive-list';
import type { ArchiveRecord } from '../../archives/archive-record';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { showToast } from '../../ui/toasts';
import { checkStorageBeforeDownload } from '../areas/storage-check';
import { importPmtilesFile } from '../downloads/archive-import';
import { importMbtilesFile, type MbtilesImportProgress } from '../mbtiles/mbtiles';
import { revealArchive } from './archive-rows';
import { showArchiveStatus } from './archive-status';

/**
 * The input is made anew for each call and never joins the page. Its change event starts the
 * import; without a chosen file nothing happens.
 */
export function openOfflineMapImport(): void {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = '.pmtiles,.mbtiles,application/octet-stream';
  input.addEventListener('change', () => {
    const [file] = input.files ?? [];
    // Not awaited, which is fine for the import itself since importArchiveFile catches and reports
    // its failures.
    if (file) void importArchiveFile(file);
  });
  input.click();
}

/** The file is copied for SQLite, and its tiles once more into the archive. False when the user would rather not start. */
export const hasRoomToConvert = (size: number, name: string): Promise<boolean> =>
  checkStorageBeforeDownload(2 * size, `"${name}"`);

/**
 * The ending of the name alone decides the route: .mbtiles in any case of letters is converted,
 * and everything else is copied as PMTiles. Either route gives a record, and from there on the two
 * are handled alike.
 */
export async function importArchiveFile(file: File): Promise<void> {
  const isMbtiles = /\.mbtiles$/i.test(file.name);
  // Asked before any toast or copying, so a refusal leaves no trace. A file of 300 MB is checked
  // as 600 MB.
  if (isMbtiles && !(await hasRoomToConvert(file.size, file.name))) return;
  const sizeStr = formatBytes(file.size);
  showToast(translateText('Importing {name} ({sizeStr})…', { name: file.name, sizeStr }), 4000);
  try {
    const record = await (isMbtiles ? convertMbtiles(file) : copyPmtiles(file));
    // Clears the last progress text, which would otherwise stay in the lists after the import.
    showArchiveStatus('');
    await loadOfflineArchives();
    // Must follow the reload: revealArchive searches the page for the row of this id and does
    // nothing if there is none.
    revealArchive(record.id);
    const { name, size, minZoom, maxZoom } = record;
    const words = { name, v: formatBytes(size), minZoom, maxZoom };
    showToast(translateText('Imported "{name}" · {v} · z{minZoom}–{maxZoom}', words), 5000);
  } catch (error) {
    console.error('[archives] import failed', error);
    recordError(error, 'archive-import');
    const message = translateText('Import failed: {error}', { error: errorText(error) });
    // Overwrites the progress text, so the reason stays readable after the toast has gone.
    showArchiveStatus(message);
    showToast(message, { type: 'error', duration: 8000 });
  }
}

/**
 * Shows the size at once, then replaces that text with each progress call.
 */
function copyPmtiles(file: File): Promise<ArchiveRecord> {
  const sizeStr = formatBytes(file.size);
  showArchiveStatus(translateText('Copying {sizeStr}…', { sizeStr }));
  return importPmtilesFile(file, (copied, total) => {
    // Without a total the share would be a division by zero, so the first text is left standing.
    if (!total) return;
    // Rounded down, so 100% appears only when all is copied: 999 of 1000 bytes gives 99.
    const words = { pct: Math.floor((copied / total) * 100), v: formatBytes(copied), sizeStr };
    showArchiveStatus(translateText('Copying… {pct}% ({v} / {sizeStr})', words));
  });
}

/**
 * Reading is worded here because it needs the file's size, which the progress passed to
 * describeConversion doesn't supply.
 */
function convertMbtiles(file: File): Promise<ArchiveRecord> {
  const sizeStr = formatBytes(file.size);
  showArchiveStatus(translateText('Converting MBTiles → PMTiles…'));
  return importMbtilesFile(file, (progress) => {
    const text =
      progress.phase === 'reading' ? translateText('Reading {sizeStr}…', { sizeStr }) : describeConversion(progress);
    // An empty text means a phase without words. Showing it would blank the line, so the previous
    // text is kept.
    if (text) showArchiveStatus(text);
  });
}

/** Empty where there is nothing new to say. */
export function describeConversion(progress: MbtilesImportProgress): string {
  switch (progress.phase) {
    case 'converting': {
      // The total is optional: 500 of 2000 reads "500 / 2,000 tiles", and without a total just
      // "500 tiles".
      const v2 = progress.total ? ` / ${formatNumber(progress.total)}` : '';
      return translateText('Converting… {v}{v2} tiles', { v: formatNumber(progress.done), v2 });
    }
    case 'writing':
      return translateText('Writing archive… {v} tiles', { v: formatNumber(progress.written) });
    case 'finalizing':
      return translateText('Finalizing…');
    // Covers reading and whatever other phases there are; callers treat the empty text as "leave
    // the line alone".
    default:
      return '';
  }
}
