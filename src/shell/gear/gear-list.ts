/** The user's pack list. */
import { translateText } from '../../core/i18n/translation';
import { isRecord } from '../../core/is-record';
import { createRecordList, readText, type Stored } from '../../ui/records/record-list';

export type GearFields = {
  name: string;
  category: string;
  /** Of one piece, in the item's unit. */
  weight: number;
  unit: string;
  qty: number;
  /** "pack" for what is carried in the pack, "worn" or "consumable". */
  worn: string;
  notes: string;
  /** Packed. */
  checked: boolean;
};
export type GearItem = Stored<GearFields>;

export const gearList = createRecordList<GearFields>({
  storeKey: 'quarlith_gear',
  readFields: readGearFields,
  unreadMessage: () => translateText('Your pack list could not be read. Close and open it to try again.'),
  unsavedMessage: () => translateText('Your pack list could not be stored: the device’s storage may be full.'),
});

/** Null for what is no item. */
export function readGearFields(record: unknown): GearFields | null {
  if (!isRecord(record)) return null;
  const { name, category, weight, unit, qty, worn, notes, checked } = record;
  if (!readText(name)) return null;
  return {
    name: readText(name),
    category: readText(category) || 'Other',
    weight: readNumber(weight),
    unit: readText(unit) || 'oz',
    qty: Math.floor(readNumber(qty)) || 1,
    worn: readText(worn) || 'pack',
    notes: readText(notes),
    checked: checked === true,
  };
}

/** At least 0, and small enough for sums. */
function readNumber(value: unknown): number {
  const number = Number.parseFloat(String(value));
  return Number.isFinite(number) ? Math.min(Math.max(number, 0), Number.MAX_SAFE_INTEGER) : 0;
}
