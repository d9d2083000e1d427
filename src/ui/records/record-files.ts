/** The user's lists as files: JSON, or CSV for spreadsheets. */
import { parseCsv } from '../../core/csv';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { pickFile } from '../pick-file';
import { saveOrShareExport } from '../save-file';
import { showToast } from '../toasts';
import type { RecordList, Stored } from './record-list';

const invalidFormat = (): Error => new Error(markForTranslation('Invalid format'));

/** By the names of the columns in small letters, in any order. */
export type CsvRecord = Partial<Record<string, string>>;

function readCsvRecords(text: string): CsvRecord[] {
  const [header = [], ...rows] = parseCsv(text);
  const names = header.map((name) => name.trim().toLowerCase());
  if (!names.includes('name')) throw invalidFormat();
  return rows.map((row) => Object.fromEntries(names.map((name, index) => [name, row[index]?.trim() ?? ''])));
}

/** Records of JSON files are anything. */
export function readRecordFile(fileName: string, text: string, fromCsv: (record: CsvRecord) => object): unknown[] {
  const ending = fileName.toLowerCase().split('.').at(-1);
  const records = ending === 'json' ? JSON.parse(text) : ending === 'csv' ? readCsvRecords(text).map(fromCsv) : null;
  if (!Array.isArray(records)) throw invalidFormat();
  return records;
}

/** Spreadsheets on Windows may write its own encoding. */
function decodeText(bytes: ArrayBuffer): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

export function importRecords<Fields extends object>(
  list: RecordList<Fields>,
  readFile: (fileName: string, text: string) => Fields[],
  successText: (count: number) => string,
): void {
  pickFile('.json,.csv', async (file) => {
    try {
      const records = readFile(file.name, decodeText(await file.arrayBuffer()));
      await list.add(records);
      showToast(successText(records.length));
    } catch (error) {
      recordError(error, 'import-records');
      showToast(translateText('Import failed: {error}', { error: translateText(errorText(error)) }), { type: 'error' });
    }
  });
}

type FileFormat<Fields> = { name: string; mime: string; write(items: Stored<Fields>[]): string };

export const jsonFile = (name: string) => ({
  name,
  mime: 'application/json',
  write: (items: object[]): string => JSON.stringify(items, null, 2),
});

export async function exportRecords<Fields extends object>(
  list: RecordList<Fields>,
  file: FileFormat<Fields>,
  emptyText: string,
): Promise<void> {
  if (!list.items()) await list.load();
  const items = list.items();
  if (!items) return; // the user has been told
  if (items.length === 0) showToast(emptyText, { type: 'warn' });
  else await saveOrShareExport(file.write(items), file.name, file.mime);
}
