/** The roster as a file. */
import { writeCsv } from '../../core/csv';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { type CsvRecord, exportRecords, importRecords, jsonFile, readRecordFile } from '../../ui/records/record-files';
import { type MemberFields, readMemberFields, roster } from './roster';

/** By the names of their columns. */
const columns = {
  Name: 'name',
  Email: 'email',
  Phone: 'phone',
  Address: 'address',
  BloodType: 'bloodType',
  Role: 'role',
  EmergencyContact: 'emergencyContact',
  Allergies: 'allergies',
  Specializations: 'specializations',
  Notes: 'notes',
} as const satisfies Record<string, keyof MemberFields>;

/**
 * Heading and rows both follow the key order of `columns`, so a new entry there adds its heading
 * and its values in the same place.
 */
export const rosterToCsv = (members: readonly MemberFields[]): string =>
  writeCsv([Object.keys(columns), ...members.map((member) => Object.values(columns).map((field) => member[field]))]);

const fromCsv = (record: CsvRecord): object => {
  // The record's keys are in lower case: "BloodType" is looked up as "bloodtype" and stored under
  // `bloodType`. A column the file lacks gives undefined, left for `readMemberFields` to fill.
  const fields = Object.entries(columns).map(([column, field]) => [field, record[column.toLowerCase()]]);
  // `name` stands after the spread so that it replaces the empty one; a row without a name would
  // otherwise be dropped.
  return { ...Object.fromEntries(fields), name: record.name || 'Unknown' };
};

/** Those of JSON files bring their ids. */
export const readRosterFile = (fileName: string, text: string): MemberFields[] =>
  readRecordFile(fileName, text, fromCsv).flatMap((record) => readMemberFields(record) ?? []);

export const importTeamFile = (): void =>
  importRecords(roster, readRosterFile, (count) =>
    translatePlural('Imported {count} member', 'Imported {count} members', count, { count }),
  );

/**
 * A function, so the text is translated at the time of the export and not while the module loads.
 */
const noMembers = (): string => translateText('No members to export');

export const exportTeamJSON = (): Promise<void> => exportRecords(roster, jsonFile('team-members.json'), noMembers());

/**
 * Ids are not among the columns, so unlike the JSON export this one leaves them out.
 */
export const exportTeamCSV = (): Promise<void> =>
  exportRecords(roster, { name: 'team-members.csv', mime: 'text/csv', write: rosterToCsv }, noMembers());
