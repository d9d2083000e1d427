/**
 * Keeps what was changed on the map until the store has it: small changes at once in local storage, photos and large
 * imports when the page is left. Whoever opens the app next takes over what is still there. Deletions aren't among
 * them: they have a list of their own.
 */
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { type JournalEntry, openJournal, type Receipts } from '../../core/storage/journal';
import { partingStore } from '../../core/storage/key-value-store';
import { localKeys, readLocalText, writeLocalText } from '../../core/storage/local-text';
import type { MapFolder, MapObject, ObjectId, SearchPeriod } from './map-object';
import { pickFields } from './object-fields';
import { findObject, objectFolders, opPeriods } from './object-store';

type ListChange<Item> = { changed: Item[]; removed: ObjectId[] };
export type ItemsEntry = {
  objects: MapObject[];
  folders: ListChange<MapFolder>;
  periods: ListChange<SearchPeriod>;
};
export type LeftEntry = JournalEntry & { content: ItemsEntry };

const prefix = 'quarlith_items_unsaved.';
const journal = openJournal(prefix);

/** What is larger stays out of local storage, which holds five million characters for all pages together. */
const maxLength = 100_000;
const maxItems = 200;

const state = moduleState(() => ({
  changed: new Set<ObjectId>(),
  isDue: false,
  /** Folders and periods as they were noted last, as texts. */
  folders: '[]',
  periods: '[]',
  /** The entries that aren't in local storage, by key. */
  large: new Map<string, ItemsEntry>(),
  parted: new Set<string>(),
}));

/** To be called after each change of items, folders and periods, and before it is saved. */
export function noteChange(items: readonly MapObject[] = []): void {
  for (const { id } of items) state.changed.add(id);
  if (state.isDue) return;
  state.isDue = true;
  queueMicrotask(writeEntry); // one for all that changes together
}

function compareLists<Item extends { id: ObjectId }>(before: string, list: readonly Item[]): ListChange<Item> {
  const known = new Map((JSON.parse(before) as Item[]).map((item) => [String(item.id), JSON.stringify(item)]));
  const changed = list.filter((item) => known.get(String(item.id)) !== JSON.stringify(item));
  for (const { id } of list) known.delete(String(id));
  return { changed, removed: [...known.keys()] };
}

const isEmpty = ({ changed, removed }: ListChange<unknown>): boolean => changed.length + removed.length === 0;

function writeEntry(): void {
  if (!state.isDue) return;
  state.isDue = false;
  const entry: ItemsEntry = {
    objects: [...state.changed].flatMap((id) => findObject(id) ?? []),
    folders: compareLists(state.folders, objectFolders()),
    periods: compareLists(state.periods, opPeriods()),
  };
  state.changed.clear();
  if (entry.objects.length === 0 && isEmpty(entry.folders) && isEmpty(entry.periods)) return;
  state.folders = JSON.stringify(objectFolders());
  state.periods = JSON.stringify(opPeriods());
  const key = journal.nextKey();
  const text = isLarge(entry) ? '' : JSON.stringify(makeRecords(entry));
  if (!text || text.length > maxLength || !writeLocalText(key, text)) state.large.set(key, entry);
}

const isLarge = ({ objects }: ItemsEntry): boolean =>
  objects.length > maxItems || objects.some(({ photo }) => (photo?.length ?? 0) > maxLength);

const makeRecords = (entry: ItemsEntry): ItemsEntry => ({
  ...entry,
  objects: entry.objects.map((item) => pickFields(item, 'saved') as MapObject),
});

/** The number of the last entry: what is saved from now on holds all up to it. */
export function lastEntry(): number {
  writeEntry();
  return journal.last();
}

/** Whether there are changes that would be gone if the browser ended now. */
export function hasLargeChanges(): boolean {
  writeEntry();
  return state.large.size > 0;
}

/**
 * For a page that may be closing. The database of these writes has nothing else to do, so that the browser completes
 * them also when the page is gone.
 */
export function leaveLargeChanges(): void {
  writeEntry();
  for (const [key, entry] of state.large) {
    state.parted.add(key);
    partingStore.setItem(key, makeRecords(entry)).catch((error) => recordError(error, 'leave-map-items'));
  }
}

export const signEntries = journal.sign;

/** Forgets the entries with a receipt, of which `left` came from other pages. */
export async function clearEntries(receipts: Receipts, left: readonly LeftEntry[]): Promise<void> {
  for (const key of journal.listSigned(receipts, localKeys(prefix))) writeLocalText(key, null);
  const saved = journal.listSigned(receipts, [...state.large.keys()]);
  for (const key of saved) state.large.delete(key);
  for (const key of [...saved.filter((each) => state.parted.delete(each)), ...left.map((each) => each.key)]) {
    await partingStore.removeItem(key);
  }
}

function parseEntry(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null; // cut off: the other entries still count
  }
}

/** What other pages have left, from the oldest on. */
export async function readLeftEntries(receipts?: Receipts): Promise<LeftEntry[]> {
  const parted = await partingStore.keys();
  for (const key of journal.listSigned(receipts ?? {}, parted)) await partingStore.removeItem(key);
  const entries = journal.listOthers(receipts, [...localKeys(prefix), ...parted]);
  const read = ({ key }: JournalEntry) =>
    parted.includes(key) ? partingStore.getItem(key) : parseEntry(readLocalText(key));
  const contents = await Promise.all(entries.map(read));
  return entries.flatMap((entry, index) => {
    const content = contents[index] as Partial<ItemsEntry> | null;
    return Array.isArray(content?.objects) && content.folders && content.periods
      ? [{ ...entry, content: content as ItemsEntry }]
      : [];
  });
}
