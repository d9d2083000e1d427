/** The pack list as a file. */
import { writeCsv } from '../../core/csv';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { type CsvRecord, exportRecords, importRecords, jsonFile, readRecordFile } from '../../ui/records/record-files';
import { type GearFields, type GearItem, gearList, readGearFields } from './gear-list';

/**
 * The order must match the array in `gearToCsv`. When reading, the columns are found by these
 * names in any case, so renaming one breaks files that were exported before.
 */
const columns = ['Name', 'Category', 'Weight', 'Unit', 'Qty', 'Worn', 'Notes', 'Checked'];

export const gearToCsv = (items: readonly GearItem[]): string =>
  writeCsv([
    columns,
    ...items.map(({ name, category, weight, unit, qty, worn, notes, checked }) => {
      // Weight 0 becomes an empty cell, which reads back as 0.
      return [name, category, weight || '', unit, qty, worn, notes, checked ? 'Y' : 'N'];
    }),
  ]);

/**
 * Prepares a CSV record for `readGearFields`. The spread comes first so that the repaired values
 * win: `1,5` becomes `1.5`, and an empty name `Unnamed`. Only `Y` and `true`, in exactly this
 * spelling, mean checked.
 */
const fromCsv = (record: CsvRecord): object => ({
  ...record,
  name: record.name || 'Unnamed',
  weight: record.weight?.replace(',', '.'),
  checked: ['Y', 'true'].includes(record.checked ?? ''),
});

/**
 * An entry that `readGearFields` turns down becomes an empty array, which `flatMap` drops, so one
 * bad entry doesn't stop the import.
 */
export const readGearFile = (fileName: string, text: string): GearFields[] =>
  readRecordFile(fileName, text, fromCsv).flatMap((record) => readGearFields(record) ?? []);

export const importGearFile = (): void =>
  importRecords(gearList, readGearFile, (count) =>
    translatePlural('Imported {count} gear item', 'Imported {count} gear items', count, { count }),
  );

/**
 * A function, so the text is translated at the time of the export and not when the module loads.
 */
const noGear = (): string => translateText('No gear to export');

export const exportGearJSON = (): Promise<void> => exportRecords(gearList, jsonFile('gear-list.json'), noGear());

export const exportGearCSV = (): Promise<void> =>
  exportRecords(gearList, { name: 'gear-list.csv', mime: 'text/csv', write: gearToCsv }, noGear());
