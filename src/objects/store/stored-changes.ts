/**
 * Takes what is stored into the lists: when the app starts, and after another page of the app has saved. What has been
 * changed on this page and not yet saved stays.
 */
import { recordError } from '../../core/error-log';
import type { ItemLists } from './item-storage';
import { isSameId, type MapFolder, type MapObject, type ObjectId } from './map-object';
import { pickFields } from './object-fields';
import { kindOf } from './object-kinds';
import {
  addSavedItem,
  folderIdByName,
  mapObjects,
  objectFolders,
  opPeriods,
  replaceFolders,
  replaceObjects,
  replacePeriods,
} from './object-store';
import { hasPhoto, migrateEmbeddedPhoto } from './photo';
import { itemTombstones } from './tombstones';

type Entry = { id: ObjectId; updatedAt?: number };

const byId = <Item extends Entry>(list: readonly Item[]): Map<string, Item> =>
  new Map(list.map((entry) => [String(entry.id), entry]));

const isSameRecord = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);

const savedText = (item: MapObject): string => JSON.stringify(pickFields({ ...item, photo: null }, 'saved'));
/** Photos are too long to be made a text each time. */
const isSameItem = (a: MapObject, b: MapObject): boolean =>
  savedText(a) === savedText(b) && (a.photo === b.photo || !(hasPhoto(a) || hasPhoto(b)));

/**
 * `known` is what this page has read or written last: whoever differs from it has changed the entry. The same record in
 * `known` and `stored` needn't be compared.
 */
export function mergeLists<Item extends Entry>(
  known: readonly Item[],
  own: readonly Item[],
  stored: readonly Item[],
  isSame: (a: Item, b: Item) => boolean = isSameRecord,
): Item[] {
  const [knownById, ownById, storedById] = [known, own, stored].map(byId);
  const isChanged = (entry: Item): boolean => {
    const before = knownById.get(String(entry.id));
    return !before || (before !== entry && !isSame(before, entry));
  };
  const merged = stored.flatMap((entry) => {
    const mine = ownById.get(String(entry.id));
    // What was changed there since it went from here stays: another page can have deleted it and brought it back.
    if (!mine) return isChanged(entry) ? [entry] : [];
    if (!isChanged(entry)) return [mine];
    return isChanged(mine) && (mine.updatedAt ?? 0) >= (entry.updatedAt ?? 0) ? [mine] : [entry];
  });
  // What is no longer stored was removed there, unless it is new or changed here.
  return [...merged, ...own.filter((entry) => !storedById.has(String(entry.id)) && isChanged(entry))];
}

/** Whoever calls this announces the change. Returns the records that can't be used. */
export function takeStoredItems(known: ItemLists, stored: ItemLists): unknown[] {
  const newIds = mergeFolders(known.folders, stored.folders);
  replacePeriods(mergeLists(known.periods, opPeriods(), stored.periods));

  const own = new Set(mapObjects());
  for (const item of own) {
    const folderId = newIds.get(String(item.folderId));
    if (folderId) Object.assign(item, { folderId });
  }
  // A deletion counts from the moment it is noted, also when the store doesn't have it yet.
  const isThere = ({ id, updatedAt }: MapObject): boolean => !itemTombstones.blocks(id, updatedAt);
  const merged = mergeLists(known.objects, [...own].filter(isThere), stored.objects.filter(isThere), isSameItem);
  replaceObjects(merged.filter((item) => own.has(item)));
  const damaged: unknown[] = [];
  replaceObjects(merged.flatMap((item) => (own.has(item) ? item : addStored(item, damaged))));
  return damaged;
}

/** Folders that were made for the first items before the stored ones were read join those of the same name. */
function mergeFolders(known: readonly MapFolder[], stored: readonly MapFolder[]): Map<string, ObjectId> {
  const newIds = new Map<string, ObjectId>();
  const folders = mergeLists(known, objectFolders(), stored);
  const older = folders.filter((folder) => stored.some(({ id }) => isSameId(id, folder.id)));
  replaceFolders(
    folders.filter((folder) => {
      const same = older.includes(folder) ? undefined : older.find(({ name }) => name === folder.name);
      if (same) newIds.set(String(folder.id), same.id);
      return !same;
    }),
  );
  return newIds;
}

/** One damaged record doesn't keep the others from the map. */
function addStored(record: MapObject, damaged: unknown[]): MapObject[] {
  try {
    return [addSavedItem(record)];
  } catch (error) {
    recordError(error, 'load-map-item', 'warn');
    damaged.push(record);
    return [];
  }
}

/** Older versions kept photos in the notes, and filed tracks with the lines. */
export function completeOldItems(): void {
  const photos = mapObjects().filter((item) => migrateEmbeddedPhoto(item)).length;
  if (photos > 0) console.log(`[photos] moved ${photos} out of the notes`);

  const findFolderOf = (kind: string) => objectFolders().find(({ name }) => name === kindOf(kind).folder);
  if (findFolderOf('track')) return; // since then, the user has filed them
  const lines = findFolderOf('line');
  const tracks = mapObjects().filter(({ type, folderId }) => type === 'track' && isSameId(folderId, lines?.id));
  for (const track of tracks) Object.assign(track, { folderId: folderIdByName(kindOf('track').folder) });
  if (tracks.length > 0) console.log(`[folders] moved ${tracks.length} tracks to their own`);
}
