/** All stored points as one file, for a backup or another device. A checksum tells whether it was changed since. */
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { markForTranslation, translatePlural, translateText } from '../../core/i18n/translation';
import { currentMap } from '../../map/map-view';
import { qAlert, qConfirm } from '../../ui/dialogs';
import { pickFile } from '../../ui/pick-file';
import { saveOrShareExport } from '../../ui/save-file';
import { readJsonFile } from './json-stream';
import { type OverpassStyleKey, overpassStyleKeys } from './overpass-styles';
import {
  getOverpassStore,
  listStyleRecords,
  loadAllOverpassStores,
  mergeStoreRecord,
  saveOverpassStores,
  scheduleOverpassSave,
  unsavedMessage,
} from './poi-store';
import { refreshOverpassSource } from './poi-view';
import { showProgressBanner } from './progress-banner';

const format = 'quarlith-pois';
const mime = 'application/json';

type PoiData = Record<string, { boxes?: unknown; features?: unknown } | null>;

/** The data text in pieces, which are the same for the same data: the checksum is made of them. */
export function* poiDataChunks(data: PoiData): Generator<string> {
  const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
  yield '{';
  for (const [index, [style, record]] of Object.entries(data).entries()) {
    yield `${index > 0 ? ',' : ''}${JSON.stringify(style)}:{"boxes":${JSON.stringify(listOf(record?.boxes))},"features":[`;
    for (const [place, feature] of listOf(record?.features).entries()) {
      yield (place > 0 ? ',' : '') + JSON.stringify(feature);
    }
    yield ']}';
  }
  yield '}';
}

const writeData = (data: PoiData): Blob => new Blob([...poiDataChunks(data)]);

/** As hexadecimal digits; null where the browser can't tell. */
async function poiDataChecksum(text: Blob): Promise<string | null> {
  try {
    const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', await text.arrayBuffer()));
    return [...digest].map((byte) => byte.toString(16).padStart(2, '0')).join('');
  } catch (error) {
    recordError(error, 'poi-checksum');
    return null;
  }
}

// Writing

async function collectPoiExport(): Promise<{ data: PoiData; count: number }> {
  await loadAllOverpassStores();
  const data: PoiData = {};
  let count = 0;
  for (const style of overpassStyleKeys) {
    const { boxes, features } = getOverpassStore(style);
    if (features.size > 0) data[style] = { boxes: [...boxes], features: [...features.values()] };
    count += features.size;
  }
  return { data, count };
}

export async function writePoiFile(data: PoiData, exported = new Date()): Promise<Blob> {
  const text = writeData(data);
  const checksum = await poiDataChecksum(text);
  const head = { format, version: 1, exported: exported.toISOString(), checksum };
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
    const date = new Date().toISOString().slice(0, 10);
    await saveOrShareExport(await writePoiFile(data), `quarlith-pois-${date}.json`, mime);
  } catch (error) {
    console.warn('[poi export]', error);
    recordError(error, 'poi-export');
    await qAlert(translateText('Export failed: {error}', { error: translateText(errorText(error)) }), { title });
  }
}

// Reading

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

/** True also for a file without a checksum, and where the browser can't make one. */
export async function verifyPoiChecksum(file: unknown): Promise<boolean> {
  if (!isRecord(file) || typeof file.checksum !== 'string') return true;
  const checksum = await poiDataChecksum(writeData((isRecord(file.data) ? file.data : {}) as PoiData));
  return checksum === null || [checksum, `sha256:${checksum}`].includes(file.checksum);
}

/** A file without a format is the data alone. */
function unwrapPoiFile(file: unknown): object {
  const data = isRecord(file) && file.format === format ? file.data : file;
  if (!isRecord(data)) throw new Error(markForTranslation('not a QUARLITH POI file'));
  return data;
}

export function mergePoiData(data: object): { added: number; total: number } {
  const counts = { added: 0, total: 0 };
  const records = listStyleRecords(data);
  const styles = new Set<OverpassStyleKey>();
  for (const [style, record] of records) {
    const store = getOverpassStore(style);
    const knownBoxes = store.boxes.size;
    const { added, total } = mergeStoreRecord(store, record);
    if (added > 0 || store.boxes.size > knownBoxes) styles.add(style);
    counts.added += added;
    counts.total += total;
  }
  if (currentMap()) for (const style of styles) refreshOverpassSource(style);
  if (styles.size > 0) scheduleOverpassSave(styles);
  return counts;
}

const askToImport = (title: string): Promise<boolean> =>
  qConfirm(
    translateText(
      "This file's integrity checksum does not match — it may have been edited or corrupted since it was exported. Import it anyway?",
    ),
    { title, okLabel: translateText('Import anyway') },
  );

/** The message for the user; null when the user would rather not have the file. */
async function importPoiFile(file: File, title: string): Promise<string | null> {
  const content = await readJsonFile(file);
  if (!(await verifyPoiChecksum(content)) && !(await askToImport(title))) return null;
  const data = unwrapPoiFile(content);
  await loadAllOverpassStores();
  const { added, total } = mergePoiData(data);
  if (total === 0) throw new Error(markForTranslation('no recognizable POI data in that file'));
  if (!(await saveOverpassStores())) return unsavedMessage();
  return translatePlural(
    'Imported {v} new POI ({v3} already on this device).',
    'Imported {v} new POIs ({v3} already on this device).',
    added,
    { v: formatNumber(added), v3: formatNumber(total - added) },
  );
}

export function importPoiData(): void {
  const title = translateText('Import POI Data');
  pickFile('.json,application/json', async (file) => {
    const banner = showProgressBanner('poiImportToast');
    banner.update(translateText('Importing {name} ({sizeStr})…', { name: file.name, sizeStr: formatBytes(file.size) }));
    const message = await importPoiFile(file, title).catch((error) => {
      console.warn('[poi import]', error);
      recordError(error, 'poi-import');
      return translateText('Import failed: {error}', { error: translateText(errorText(error)) });
    });
    banner.close();
    if (message) await qAlert(message, { title });
  });
}
