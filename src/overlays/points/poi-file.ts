/** All stored points as one file, for a backup or another device. */
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { markForTranslation, translatePlural, translateText } from '../../core/i18n/translation';
import { runWorker } from '../../core/running-worker';
import { untilStopped } from '../../core/timing';
import { qAlert, qConfirm } from '../../ui/dialogs';
import { pickFile } from '../../ui/pick-file';
import { saveOrShareExport } from '../../ui/save-file';
import { followOverMap } from './follow-over-map';
import { type OverpassStyleKey, overpassStyleKeys } from './overpass-styles';
import { type PoiData, poiDataChecksum, poiFormat, writeData } from './poi-data';
import type { PoiFileWorker, PoiPiece } from './poi-file-worker';
import {
  getOverpassStore,
  loadAllOverpassStores,
  mergeStoreRecord,
  saveOverpassStores,
  scheduleOverpassSave,
  unsavedMessage,
} from './poi-store';
import { refreshOverpassSource } from './poi-view';

/**
 * Names the content type of the Blob as well as the one handed to the save dialog, so both agree.
 */
const mime = 'application/json';

// Writing

async function collectPoiExport(): Promise<{ data: PoiData; count: number }> {
  // Comes before any store is read: `getOverpassStore` makes an empty store for a style that isn't
  // loaded, so without this the export would silently leave out points that are only in storage.
  await loadAllOverpassStores();
  const data: PoiData = {};
  let count = 0;
  for (const style of overpassStyleKeys) {
    const { boxes, features } = getOverpassStore(style);
    // The Set and the Map are spread into arrays because JSON would write either as `{}`. A style
    // without features is left out, even when it has boxes.
    if (features.size > 0) data[style] = { boxes: [...boxes], features: [...features.values()] };
    count += features.size;
  }
  return { data, count };
}

/**
 * The data becomes text once; that same text is hashed and put into the file, so the checksum
 * covers the data to the character. Changing how `data` is written after the hash would make each
 * import ask about a mismatch.
 */
export async function writePoiFile(data: PoiData, exported = new Date()): Promise<Blob> {
  const text = writeData(data);
  const checksum = await poiDataChecksum(text);
  const head = { format: poiFormat, version: 1, exported: exported.toISOString(), checksum };
  // Dropping the last character opens the head again: `{"format":…,"checksum":"ab"}` loses its
  // brace, then come `,"data":`, the text and a new closing brace.
  return new Blob([`${JSON.stringify(head).slice(0, -1)},"data":`, text, '}'], { type: mime });
}

export async function exportPoiData(): Promise<void> {
  const title = translateText('Export POI Data');
  try {
    const { data, count } = await collectPoiExport();
    if (count === 0) {
      await qAlert(
        translateText(
          'Nothing to export yet — turn on a Places & Labels style (peaks, parking, trailheads…) and browse the map to collect POIs first.',
        ),
        { title },
      );
      return;
    }
    // The day is the one in UTC, so around midnight it can differ from the user's.
    const date = new Date().toISOString().slice(0, 10);
    await saveOrShareExport(await writePoiFile(data), `quarlith-pois-${date}.json`, mime);
  } catch (error) {
    console.warn('[poi export]', error);
    recordError(error, 'poi-export');
    await qAlert(translateText('Export failed: {error}', { error: translateText(errorText(error)) }), { title });
  }
}

// Reading

const askToImport = (title: string): Promise<boolean> =>
  qConfirm(
    translateText(
      "This file's integrity checksum does not match — it may have been edited or corrupted since it was exported. Import it anyway?",
    ),
    { title, okLabel: translateText('Import anyway') },
  );

/** The message for the user; undefined when the user would rather not have the file, or has stopped. */
async function importPoiFile(file: File, title: string, stop: AbortSignal): Promise<string | undefined> {
  // Each import has a worker of its own, since the worker keeps its place in the file in module
  // state.
  const worker = new Worker(new URL('./poi-file-worker.ts', import.meta.url), { type: 'module' });
  const { remote, answer } = runWorker<PoiFileWorker>(worker, () => {});
  try {
    // `read` has to be done before the first `takePiece`, which until then returns undefined, just
    // as it does at the end of the data.
    const isIntact = await untilStopped(answer(remote.read(file)), stop);
    if (!isIntact && !(await askToImport(title))) return undefined;
    // With the stored points in place first, those in the file that are already known count as
    // such and don't replace them.
    await loadAllOverpassStores();
    const { added, total } = await mergePieces(() => untilStopped(answer(remote.takePiece()), stop));
    // `total` includes known points: a file with two points that are both here gives 0 added of 2,
    // which is no failure.
    if (total === 0) throw new Error(markForTranslation('no recognizable POI data in that file'));
    // Saves at once what `mergePieces` has scheduled. If that fails, the points stay in memory and
    // marked as unsaved.
    if (!(await saveOverpassStores())) return unsavedMessage();
    return translatePlural(
      'Imported {v} new POI ({v3} already on this device).',
      'Imported {v} new POIs ({v3} already on this device).',
      added,
      { v: formatNumber(added), v3: formatNumber(total - added) },
    );
  } finally {
    worker.terminate();
  }
}

/** What has arrived when the user stops stays. */
async function mergePieces(takePiece: () => Promise<PoiPiece | undefined>): Promise<{ added: number; total: number }> {
  const counts = { added: 0, total: 0 };
  const styles = new Set<OverpassStyleKey>();
  try {
    // One piece is merged before the next is asked for. A style with 4500 features comes as 2000,
    // 2000 and 500, then a piece with its boxes alone.
    for (let piece = await takePiece(); piece; piece = await takePiece()) {
      const [style, record] = piece;
      const { added, total } = mergeStoreRecord(getOverpassStore(style), record);
      styles.add(style);
      counts.added += added;
      counts.total += total;
    }
  } finally {
    // Runs after a stop or an error too, so that the points merged so far are shown and saved.
    for (const style of styles) refreshOverpassSource(style);
    scheduleOverpassSave(styles);
  }
  return counts;
}

export function importPoiData(): void {
  const title = translateText('Import POI Data');
  pickFile('.json,application/json', async (file) => {
    const sizeStr = formatBytes(file.size);
    const progress = translateText('Importing {name} ({sizeStr})…', { name: file.name, sizeStr });
    const work = followOverMap('poiImportToast', progress, ({ stop }) => importPoiFile(file, title, stop));
    const message = await work.catch((error) => {
      console.warn('[poi import]', error);
      recordError(error, 'poi-import');
      return translateText('Import failed: {error}', { error: translateText(errorText(error)) });
    });
    // There is no message when the user declined the file.
    if (message) await qAlert(message, { title });
  });
}
