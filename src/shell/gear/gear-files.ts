/** The pack list as a file: JSON, or CSV for spreadsheets. */
import { parseCsv, writeCsv } from '../../core/csv';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { markForTranslation, translatePlural, translateText } from '../../core/i18n/translation';
import { pickFile } from '../../ui/pick-file';
import { saveOrShareExport } from '../../ui/save-file';
import { showToast } from '../../ui/toasts';
import { addGear, type GearFields, type GearItem, gearItems, loadGear, readGearFields } from './gear-list';

const columns = ['Name', 'Category', 'Weight', 'Unit', 'Qty', 'Worn', 'Notes', 'Checked'];

export const gearToCsv = (items: readonly GearItem[]): string =>
  writeCsv([
    columns,
    ...items.map(({ name, category, weight, unit, qty, worn, notes, checked }) => {
      return [name, category, weight || '', unit, qty, worn, notes, checked ? 'Y' : 'N'];
    }),
  ]);

const invalidFormat = (): Error => new Error(markForTranslation('Invalid format'));

/** Columns go by their names, in any order. */
function readCsvRecords(text: string): object[] {
  const [header = [], ...rows] = parseCsv(text);
  const names = header.map((name) => name.trim().toLowerCase());
  if (!names.includes('name')) throw invalidFormat();
  return rows.map((row) => {
    const record = Object.fromEntries(names.map((name, index) => [name, row[index]?.trim() ?? '']));
    return { ...record, name: record.name || 'Unnamed', checked: ['Y', 'true'].includes(record.checked) };
  });
}

export function readGearFile(fileName: string, text: string): GearFields[] {
  const ending = fileName.toLowerCase().split('.').at(-1);
  const records = ending === 'json' ? JSON.parse(text) : ending === 'csv' ? readCsvRecords(text) : null;
  if (!Array.isArray(records)) throw invalidFormat();
  return records.flatMap((record) => readGearFields(record) ?? []);
}

async function importFile(file: File): Promise<void> {
  try {
    const items = readGearFile(file.name, await file.text());
    await addGear(items);
    const words = { count: items.length };
    showToast(translatePlural('Imported {count} gear item', 'Imported {count} gear items', items.length, words));
  } catch (error) {
    recordError(error, 'gear-import');
    showToast(translateText('Import failed: {error}', { error: translateText(errorText(error)) }), { type: 'error' });
  }
}

export const importGearFile = (): void => pickFile('.json,.csv', importFile);

async function exportGear(fileName: string, mime: string, write: (items: GearItem[]) => string): Promise<void> {
  if (!gearItems()) await loadGear();
  const items = gearItems();
  if (!items) return; // the user has been told
  if (items.length === 0) {
    showToast(translateText('No gear to export'), { type: 'warn' });
    return;
  }
  await saveOrShareExport(write(items), fileName, mime);
}

export const exportGearJSON = (): Promise<void> =>
  exportGear('gear-list.json', 'application/json', (items) => JSON.stringify(items, null, 2));

export const exportGearCSV = (): Promise<void> => exportGear('gear-list.csv', 'text/csv', gearToCsv);
