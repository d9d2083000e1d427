/** The members of a rescue team with their contacts, roles and what a medic needs to know. It stays on the device. */
import { translateText } from '../../core/i18n/translation';
import { isRecord } from '../../core/is-record';
import { createRecordList, readText, type Stored } from '../../ui/records/record-list';

const textFields = [
  'name',
  'email',
  'phone',
  'address',
  'bloodType',
  'role',
  'emergencyContact',
  'allergies',
  /** A list with commas. */
  'specializations',
  'notes',
] as const;

export type MemberFields = Record<(typeof textFields)[number], string>;
export type TeamMember = Stored<MemberFields>;

export const roster = createRecordList<MemberFields>({
  storeKey: 'quarlith_team',
  readFields: readMemberFields,
  unreadMessage: () => translateText('Your team roster could not be read. Close and open it to try again.'),
  unsavedMessage: () => translateText('Your team roster could not be stored: the device’s storage may be full.'),
});

/** Null for what is no member. Fields that only other programs know are kept. */
export function readMemberFields(record: unknown): MemberFields | null {
  if (!isRecord(record)) return null;
  const texts = Object.fromEntries(textFields.map((field) => [field, readText(record[field])])) as MemberFields;
  return texts.name ? { ...record, ...texts, role: texts.role || 'Member' } : null;
}

export const listSpecializations = ({ specializations }: MemberFields): string[] =>
  specializations
    .split(',')
    .map((text) => text.trim())
    .filter(Boolean);
