/**
 * The user's pack list. The store has the list itself; a page adds its own changes to what is stored, so that neither a
 * failed read nor a second tab can erase it. Changes that could not be stored stay on the screen and are tried again.
 */
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { kvStore } from '../../core/storage/key-value-store';
import { saveMakingRoom } from '../../core/storage/make-room';
import { clearUnsaved, markUnsaved } from '../../core/storage/unsaved';
import { showToast } from '../../ui/toasts';

export type GearItem = {
  id: number;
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
export type GearFields = Omit<GearItem, 'id'>;
type Change = (items: GearItem[]) => GearItem[];

const storeKey = 'quarlith_gear';
const channel = new BroadcastChannel(storeKey);

const state = moduleState(() => ({
  /** Undefined until the store has answered. */
  stored: undefined as GearItem[] | undefined,
  /** Those that the store doesn't have yet. */
  changes: [] as Change[],
  lastTurn: Promise.resolve(),
  listener: (): void => {},
}));

const applyChanges = (changes: readonly Change[], items: GearItem[]): GearItem[] =>
  changes.reduce((list, change) => change(list), items);

/** Undefined while the stored list isn't known and nothing was added to it. */
export const gearItems = (): GearItem[] | undefined =>
  state.stored || state.changes.length > 0 ? applyChanges(state.changes, state.stored ?? []) : undefined;

/** Also told of what other tabs do. */
export function onGearChange(listener: () => void): void {
  state.listener = listener;
  channel.onmessage = () => void loadGear();
}

/** Until it succeeds, the list is unknown, not empty. */
export function loadGear(): Promise<void> {
  return inTurn(async () => {
    try {
      state.stored = readStored(await kvStore.getItem(storeKey));
      state.listener();
    } catch (error) {
      recordError(error, 'load-gear');
      showToast(translateText('Your pack list could not be read. Close and open it to try again.'), { type: 'error' });
    }
  });
}

/** An answer of the store must not replace a later one. */
function inTurn(run: () => Promise<void>): Promise<void> {
  state.lastTurn = state.lastTurn.then(run);
  return state.lastTurn;
}

/** Shows the change at once and stores it. */
export function changeGear(change: Change): Promise<void> {
  state.changes.push(change);
  state.listener();
  return saveGearList();
}

const saveGearList = (): Promise<void> => inTurn(storeChanges);

async function storeChanges(): Promise<void> {
  const changes = [...state.changes];
  if (changes.length === 0) return;
  try {
    state.stored = await saveMakingRoom(() =>
      kvStore.runStep(async (step) => {
        const items = applyChanges(changes, readStored(await step.get(storeKey)));
        await step.put(storeKey, items);
        return items;
      }, 'lasting'),
    );
    state.changes.splice(0, changes.length);
    clearUnsaved('gear');
    channel.postMessage('changed');
    state.listener();
  } catch (error) {
    recordError(error, 'save-gear');
    const message = translateText('Your pack list could not be stored: the device’s storage may be full.');
    markUnsaved('gear', message, saveGearList);
  }
}

export const addGear = (added: readonly GearFields[]): Promise<void> => {
  const taken = new Set(gearItems()?.map(({ id }) => id));
  const items = added.map((fields) => ({ id: makeId(taken), ...fields }));
  return changeGear((list) => [...list, ...items]);
};

/** A time has room for few fractions: many ids of one moment clash. */
function makeId(taken: Set<number>): number {
  let id: number;
  do id = Date.now() + Math.random();
  while (taken.has(id));
  taken.add(id);
  return id;
}

/** An item that was deleted meanwhile stays deleted. */
export const updateGear = (id: number, fields: Partial<GearFields>): Promise<void> =>
  changeGear((list) => list.map((item) => (item.id === id ? { ...item, ...fields } : item)));

export const removeGear = (id: number): Promise<void> => changeGear((list) => list.filter((item) => item.id !== id));

// Records from files and from the store

/** Null for what is no item. */
export function readGearFields(record: unknown): GearFields | null {
  if (typeof record !== 'object' || record === null) return null;
  const { name, category, weight, unit, qty, worn, notes, checked } = record as Record<string, unknown>;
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

const readText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';

/** At least 0, and small enough for sums. */
function readNumber(value: unknown): number {
  const number = Number.parseFloat(String(value));
  return Number.isFinite(number) ? Math.min(Math.max(number, 0), Number.MAX_SAFE_INTEGER) : 0;
}

/** Items of earlier times may lack an id or share one: such an item goes by its place. */
function readStored(stored: unknown): GearItem[] {
  const taken = new Set<unknown>();
  return (Array.isArray(stored) ? stored : []).flatMap((record, place) => {
    const fields = readGearFields(record);
    if (!fields) return [];
    const id = Number.isFinite(record.id) && !taken.has(record.id) ? record.id : place;
    taken.add(id);
    return [{ id, ...fields }];
  });
}
