/**
 * A list that the user keeps, such as the pack list. The store has the list itself; a page adds its own changes to what
 * is stored, so that neither a failed read nor a second tab can erase it. Changes that could not be stored stay on the
 * screen and are tried again.
 */
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { kvStore } from '../../core/storage/key-value-store';
import { saveMakingRoom } from '../../core/storage/make-room';
import { clearUnsaved, markUnsaved } from '../../core/storage/unsaved';
import { showToast } from '../toasts';

export type Stored<Fields> = Fields & { id: number };

type ListOptions<Fields> = {
  storeKey: string;
  /** Of a record from the store, a form or a file. Null for what is none. */
  readFields(record: unknown): Fields | null;
  unreadMessage(): string;
  unsavedMessage(): string;
};

export type RecordList<Fields extends object = object> = ReturnType<typeof createRecordList<Fields>>;

export function createRecordList<Fields extends object>(options: ListOptions<Fields>) {
  type Item = Stored<Fields>;
  type Change = (items: Item[]) => Item[];

  const { storeKey, readFields } = options;
  const channel = new BroadcastChannel(storeKey);
  const state = moduleState(() => ({
    /** Undefined until the store has answered. */
    stored: undefined as Item[] | undefined,
    /** Those that the store doesn't have yet. */
    changes: [] as Change[],
    lastTurn: Promise.resolve(),
    listener: (): void => {},
  }));

  const applyChanges = (changes: readonly Change[], items: Item[]): Item[] =>
    changes.reduce((list, change) => change(list), items);

  /** Undefined while the stored list isn't known and nothing was added to it. */
  const items = (): Item[] | undefined =>
    state.stored || state.changes.length > 0 ? applyChanges(state.changes, state.stored ?? []) : undefined;

  /** An answer of the store must not replace a later one. */
  function inTurn(run: () => Promise<void>): Promise<void> {
    state.lastTurn = state.lastTurn.then(run);
    return state.lastTurn;
  }

  /** Until it succeeds, the list is unknown, not empty. */
  const load = (): Promise<void> =>
    inTurn(async () => {
      try {
        state.stored = readStored(await kvStore.getItem(storeKey));
        state.listener();
      } catch (error) {
        recordError(error, `load-${storeKey}`);
        showToast(options.unreadMessage(), { type: 'error' });
      }
    });

  const save = (): Promise<void> => inTurn(storeChanges);

  async function storeChanges(): Promise<void> {
    const changes = [...state.changes];
    if (changes.length === 0) return;
    try {
      state.stored = await saveMakingRoom(() =>
        kvStore.runStep(async (step) => {
          const changed = applyChanges(changes, readStored(await step.get(storeKey)));
          await step.put(storeKey, changed);
          return changed;
        }, 'lasting'),
      );
      state.changes.splice(0, changes.length);
      clearUnsaved(storeKey);
      channel.postMessage('changed');
      state.listener();
    } catch (error) {
      recordError(error, `save-${storeKey}`);
      markUnsaved(storeKey, options.unsavedMessage(), save);
    }
  }

  /** Shows the change at once and stores it. */
  function change(changeItems: Change): Promise<void> {
    state.changes.push(changeItems);
    state.listener();
    return save();
  }

  /** Items of earlier times may lack an id or share one: such an item goes by its place. */
  function readStored(stored: unknown): Item[] {
    const taken = new Set<number>();
    return (Array.isArray(stored) ? stored : []).flatMap((record, place) => {
      const fields = readFields(record);
      return fields ? [{ ...fields, id: takeId(record.id, taken, () => place++) }] : [];
    });
  }

  return {
    items,
    load,
    change,
    find: (id: number): Item | undefined => items()?.find((item) => item.id === id),

    /** Also told of what other tabs do. */
    onChange(listener: () => void): void {
      state.listener = listener;
      channel.onmessage = () => void load();
    },

    /** One that comes with an id keeps it, if it is free. */
    add(added: readonly (Fields & { id?: unknown })[]): Promise<void> {
      const taken = new Set(items()?.map(({ id }) => id));
      const newItems = added.map((fields) => ({ ...fields, id: takeId(fields.id, taken, makeId) }));
      return change((list) => [...list, ...newItems]);
    },

    /** An item that was deleted meanwhile stays deleted. */
    update: (id: number, values: object): Promise<void> =>
      change((list) =>
        list.map((item) => (item.id === id ? { ...item, ...readFields({ ...item, ...values }), id } : item)),
      ),

    remove: (id: number): Promise<void> => change((list) => list.filter((item) => item.id !== id)),
  };
}

/** A time has room for few fractions: many ids of one moment clash. */
const makeId = (): number => Date.now() + Math.random();

function takeId(wanted: unknown, taken: Set<number>, makeOther: () => number): number {
  let id = Number.isFinite(wanted) ? (wanted as number) : makeOther();
  while (taken.has(id)) id = makeOther();
  taken.add(id);
  return id;
}

/** Records come from files of other programs too: what is a number or a list there becomes a text. */
export function readText(value: unknown): string {
  if (Array.isArray(value)) return value.map(readText).filter(Boolean).join(', ');
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
}
