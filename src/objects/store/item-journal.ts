/** What was changed on the map and isn't stored yet, as entries of the journal. */
import { moduleState } from '../../core/module-state';
import { type JournalEntry, maxEntryLength, openJournal, type Receipts } from '../../core/storage/journal';
import type { MapFolder, MapObject, ObjectId, SearchPeriod } from './map-object';
import { pickFields } from './object-fields';
import { findObject, objectFolders, opPeriods } from './object-store';
import { itemTombstones } from './tombstones';

type ListChange<Item> = { changed: Item[]; removed: ObjectId[] };
export type ItemsEntry = {
  objects: MapObject[];
  deleted: [id: string, time: number][];
  /** Those of them that aren't stored anywhere else. */
  waiting?: [id: string, time: number][];
  folders: ListChange<MapFolder>;
  periods: ListChange<SearchPeriod>;
};
export type LeftEntry = JournalEntry & { content: ItemsEntry };

const journal = openJournal('quarlith_items_unsaved.');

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
  /** Whether the device has refused the last entry. */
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
  const waiting = itemTombstones.waiting();
  const entry: ItemsEntry = {
    objects: [...state.changed].flatMap((id) => findObject(id) ?? []),
    deleted: [...state.deleted],
    waiting: [...state.deleted].filter(([id]) => waiting.has(id)),
    folders: compareLists(state.folders, objectFolders()),
    periods: compareLists(state.periods, opPeriods()),
  };
  state.changed.clear();
  state.deleted.clear();
  if (entry.objects.length + entry.deleted.length === 0 && isEmpty(entry.folders) && isEmpty(entry.periods)) return;
  knowLists();
  const isShort = entry.objects.every(({ photo }) => (photo?.length ?? 0) < maxEntryLength);
  if (entry.objects.length > maxItems) journal.addLater(() => makeRecords(entry), isShort);
  else state.refusal = journal.add(makeRecords(entry), isShort).isRefused;
}

const makeRecords = (entry: ItemsEntry): ItemsEntry => ({
  ...entry,
  objects: entry.objects.map((item) => pickFields(item, 'saved') as MapObject),
});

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

/** The receipts for a store that holds these entries, and what this page has changed up to the number `last`. */
export const signEntries = journal.sign;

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
  journal.writeWaiting();
}

/** Forgets the entries with a receipt, of which `left` came from other pages. */
export const removeStoredEntries = journal.removeStored;

function isItemsEntry(entry: JournalEntry): entry is LeftEntry {
  const content = entry.content as Partial<ItemsEntry> | null;
  return Boolean(
    Array.isArray(content?.objects) && Array.isArray(content.deleted) && content.folders && content.periods,
  );
}

/** What other pages have left, from the oldest on. */
export const readLeftEntries = async (receipts?: Receipts): Promise<LeftEntry[]> =>
  (await journal.readLeft(receipts)).filter(isItemsEntry);
