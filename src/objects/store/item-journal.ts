/**
 * Keeps what was changed on the map until the store has it. Each change is written twice at once: into local storage,
 * which a closing page can rely on, and into a small database, which has it also when the browser is killed. Whoever
 * opens the app next takes over what is still there.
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
  deleted: [id: string, time: number][];
  folders: ListChange<MapFolder>;
  periods: ListChange<SearchPeriod>;
};
export type LeftEntry = JournalEntry & { content: ItemsEntry };

const prefix = 'quarlith_items_unsaved.';
const journal = openJournal(prefix);

/** Characters that an entry may take of the five million that local storage holds for all pages together. */
const maxLength = 100_000;
/** Writing more items twice would take too long: they wait for the save, or until the page is left. */
const maxItems = 200;

const state = moduleState(() => ({
  changed: new Set<ObjectId>(),
  /** When items were deleted, by the text of their ids. */
  deleted: new Map<string, number>(),
  isDue: false,
  /** Folders and periods as they were read or noted last, as texts. */
  folders: '[]',
  periods: '[]',
  /** Large entries that are nowhere else yet, by key. */
  waiting: new Map<string, ItemsEntry>(),
  /** The keys of this page's entries in the small database. */
  parted: new Set<string>(),
  /** Whether that database has refused the last entry. */
  refusal: Promise.resolve(false),
}));

/** To be called after each change of items, folders and periods, and before it is saved. */
export function noteChange(
  changed: readonly MapObject[],
  removed: readonly { id: ObjectId; time: number }[] = [],
): void {
  for (const { id } of changed) state.changed.add(id);
  for (const { id, time } of removed) state.deleted.set(String(id), time);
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
    deleted: [...state.deleted],
    folders: compareLists(state.folders, objectFolders()),
    periods: compareLists(state.periods, opPeriods()),
  };
  state.changed.clear();
  state.deleted.clear();
  if (entry.objects.length + entry.deleted.length === 0 && isEmpty(entry.folders) && isEmpty(entry.periods)) return;
  knowLists();
  const key = journal.nextKey();
  if (entry.objects.length > maxItems) state.waiting.set(key, entry);
  else writeTwice(key, makeRecords(entry));
}

function knowLists(): void {
  state.folders = JSON.stringify(objectFolders());
  state.periods = JSON.stringify(opPeriods());
}

/** Takes over what is stored. Folders and periods that come with it are no changes of this page. */
export function withoutNoting<Result>(takeOver: () => Result): Result {
  state.isDue = true; // a folder can have been made without an item
  writeEntry();
  const result = takeOver();
  knowLists();
  return result;
}

function writeTwice(key: string, entry: ItemsEntry): void {
  const isSmall = entry.objects.every(({ photo }) => (photo?.length ?? 0) < maxLength);
  const text = isSmall ? JSON.stringify(entry) : '';
  if (text && text.length < maxLength) writeLocalText(key, text);
  state.parted.add(key);
  state.refusal = partingStore.setItem(key, entry).then(
    () => false,
    () => state.parted.has(key), // unless a save has been faster
  );
}

const makeRecords = (entry: ItemsEntry): ItemsEntry => ({
  ...entry,
  objects: entry.objects.map((item) => pickFields(item, 'saved') as MapObject),
});

/** The number of the last entry: what is saved from now on holds all up to it. */
export function lastEntry(): number {
  writeEntry();
  return journal.last();
}

/** Resolves once the device has taken what was changed last, or refused it: before any save can tell. */
export function isChangeRefused(): Promise<boolean> {
  writeEntry();
  return state.refusal;
}

/** For a page that may be closing. */
export function leaveChanges(): void {
  writeEntry();
  for (const [key, entry] of state.waiting) writeTwice(key, makeRecords(entry));
  state.waiting.clear();
}

export const signEntries = journal.sign;

/** Forgets the entries with a receipt, of which `left` came from other pages. */
export async function clearEntries(receipts: Receipts, left: readonly LeftEntry[]): Promise<void> {
  for (const key of journal.listSigned(receipts, localKeys(prefix))) writeLocalText(key, null);
  for (const key of journal.listSigned(receipts, [...state.waiting.keys()])) state.waiting.delete(key);
  const saved = journal.listSigned(receipts, [...state.parted]);
  for (const key of saved) state.parted.delete(key);
  await removeParted([...saved, ...left.map(({ key }) => key)]);
}

async function removeParted(keys: readonly string[]): Promise<void> {
  if (keys.length === 0) return;
  // Those that stay have their receipts, and go with a later start.
  await partingStore.runStep((step) => Promise.all(keys.map(step.remove))).catch(() => {});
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
  const parted = await partingStore.keys().catch((error): string[] => {
    recordError(error, 'read-left-items'); // without them the stored items can still be read
    return [];
  });
  await removeParted(journal.listSigned(receipts ?? {}, parted));
  const entries = journal.listOthers(receipts, [...new Set([...localKeys(prefix), ...parted])]);
  const read = ({ key }: JournalEntry) =>
    parted.includes(key) ? partingStore.getItem(key) : parseEntry(readLocalText(key));
  const contents = await Promise.all(entries.map(read));
  return entries.flatMap((entry, index) => {
    const content = contents[index] as Partial<ItemsEntry> | null;
    return Array.isArray(content?.objects) && Array.isArray(content.deleted) && content.folders && content.periods
      ? [{ ...entry, content: content as ItemsEntry }]
      : [];
  });
}
