/** Hands a saved map to the user as a file. */
import { getArchiveFile } from '../../archives/archive-list';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { untilStopped } from '../../core/timing';
import { exportFileName, saveOrShareFile } from '../../ui/save-file';
import { showToast } from '../../ui/toasts';
import { exportArchiveToMbtiles, type MbtilesExportProgress } from '../mbtiles/mbtiles';
import { followWork, showArchiveStatus } from './archive-work';

/**
 * Converts the map under a progress line and then hands over the result. The saving lies outside
 * followWork, so the line and its Stop button are gone by the time the user picks a place for the
 * file.
 */
export async function exportArchiveMBTiles(id: string): Promise<void> {
  showToast(translateText('Exporting .mbtiles… this may take a moment'), 5000);
  try {
    const exported = await followWork(translateText('Exporting to .mbtiles…'), ({ stop, show }) => {
      const onProgress = (progress: MbtilesExportProgress) => {
        // Other phases leave the last text standing. Only this one is taken to carry the number of
        // tiles written.
        if (progress.phase !== 'exporting') return;
        show(translateText('Exporting… {v} tiles', { v: formatNumber(progress.written) }));
      };
      // The signal goes into the export itself, unlike in mapDataExportPmtiles, where only the
      // waiting is cut short.
      return exportArchiveToMbtiles(id, onProgress, stop);
    });
    if (!exported) return;
    const { blob, written, unreadable, record } = exported;
    const fileName = exportFileName(record.name, '.mbtiles');
    const { method, error } = await saveOrShareFile(blob, fileName, {
      mime: 'application/x-sqlite3',
      dialogTitle: translateText('Save .mbtiles to Files or send to ATAK / CalTopo'),
    });
    // saveOrShareFile can report a failure in its result. Throwing it brings it to the same log
    // entry and messages as a failed conversion.
    if (error) throw new Error(error);
    // A download names just the file; other methods also give the count, as in "1,234 tiles → "
    // and the file name.
    const where = method === 'download' ? `downloaded → ${fileName}` : `${formatNumber(written)} tiles → ${fileName}`;
    // A complete export ends here with a plain toast. Below, the file has been handed over too,
    // but with tiles missing.
    if (unreadable === 0) return showToast(translateText('Exported {where}', { where }), 6000);
    const gaps = translatePlural(
      'The exported file has a gap: {n} tile could not be read.',
      'The exported file has gaps: {n} tiles could not be read.',
      unreadable,
    );
    // The toast goes after 8 seconds, while this line stays until the next status or work replaces
    // it.
    showArchiveStatus(`⚠ ${gaps}`);
    showToast(gaps, { type: 'warn', duration: 8000 });
  } catch (error) {
    console.error('[archives] mbtiles export failed', error);
    recordError(error, 'mbtiles-export');
    const { message } = error as Error;
    showArchiveStatus(translateText('Export failed: {error}', { error: message }));
    showToast(translateText('MBTiles export failed: {error}', { error: message }), { type: 'error', duration: 8000 });
  }
}

/**
 * The archive is already a PMTiles file, so nothing is converted and there is no count to show:
 * the progress line keeps its first text.
 */
export async function mapDataExportPmtiles(id: string): Promise<void> {
  showToast(translateText('Preparing .pmtiles…'), 3000);
  try {
    const preparing = translateText('Preparing .pmtiles…');
    // getArchiveFile takes no signal here, so a stop ends the wait and followWork gives undefined.
    const exported = await followWork(preparing, ({ stop }) => untilStopped(getArchiveFile(id), stop));
    if (!exported) return;
    const { record, file } = exported;
    const fileName = exportFileName(record.name, '.pmtiles');
    const { method, error } = await saveOrShareFile(file, fileName, {
      mime: 'application/octet-stream',
      dialogTitle: translateText('Save .pmtiles to Files or share'),
    });
    // Sends a failure that was returned, not thrown, to the catch below.
    if (error) throw new Error(error);
    const words = { fileName };
    const text =
      method === 'download'
        ? translateText('Downloaded {fileName}', words)
        : translateText('Exported {fileName}', words);
    showToast(text, 5000);
  } catch (error) {
    console.error('[mapdata] pmtiles export failed', error);
    recordError(error, 'pmtiles-export');
    const message = translateText('Export failed: {error}', { error: errorText(error) });
    showToast(message, { type: 'error', duration: 7000 });
  }
}
