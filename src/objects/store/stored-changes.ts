/**
 * Takes what is stored into the lists: when the app starts, and after another page of the app has saved. What has been
 * changed on this page and not yet saved stays.
 */
import { recordError } from '../../core/error-log';
import type { ItemLists } from './item-storage';
import { isSameId, type MapFolder, type MapObject, type ObjectId } from './map-object';
import { pickFields } from './object-fields';
import { defaultFolderName } from './object-kinds';
import {
  addRecord,
  createMapObject,
  folderIdByName,
  mapObjects,
  objectFolders,
  opPeriods,
  replaceFolders,
  replaceObjects,
  replacePeriods,
} from './object-store';
import { migrateEmbeddedPhoto } from './photo';

type Entry = { id: ObjectId; updatedAt?: number };

const byId = <Item extends Entry>(list: readonly Item[]): Map<string, Item> =>
  new Map(list.map((entry) => [String(entry.id), entry]));

/** `known` is what this page has read or written last: whoever differs from it has changed the entry. */
export function mergeLists<Item extends Entry>(
  known: readonly Item[],
  own: readonly Item[],
  stored: readonly Item[],
  textOf: (entry: Item) => string = JSON.stringify,
): Item[] {
  const [knownById, ownById, storedById] = [known, own, stored].map(byId);
  const isChanged = (entry: Item): boolean => {
    const before = knownById.get(String(entry.id));
    return !before || textOf(before) !== textOf(entry);
  };
  const merged = stored.flatMap((entry) => {
    const mine = ownById.get(String(entry.id));
    if (!mine) return knownById.has(String(entry.id)) ? [] : [entry]; // removed here, or added there
    if (!isChanged(entry)) return [mine];
    return isChanged(mine) && (mine.updatedAt ?? 0) >= (entry.updatedAt ?? 0) ? [mine] : [entry];
  });
  // What is no longer stored was removed there, unless it is new or changed here.
  return [...merged, ...own.filter((entry) => !storedById.has(String(entry.id)) && isChanged(entry))];
}

export function takeStoredItems(known: ItemLists, stored: ItemLists): void {
  const newIds = mergeFolders(known.folders, stored.folders);
  replacePeriods(mergeLists(known.periods, opPeriods(), stored.periods));

  const own = new Set(mapObjects());
  for (const item of own) item.folderId = newIds.get(String(item.folderId)) ?? item.folderId;
  const savedText = (item: MapObject) => JSON.stringify(pickFields(item, 'saved'));
  const merged = mergeLists(known.objects, [...own], stored.objects, savedText);
  replaceObjects(merged.filter((item) => own.has(item)));
  replaceObjects(merged.flatMap((item) => (own.has(item) ? item : addStored(item))));
  moveTracks();
}

/** Folders that were made for the first items before the stored ones were read join those of the same name. */
function mergeFolders(known: readonly MapFolder[], stored: readonly MapFolder[]): Map<string, ObjectId> {
  const newIds = new Map<string, ObjectId>();
  const folders = mergeLists(known, objectFolders(), stored);
  replaceFolders(
    folders.filter((folder) => {
      const same = stored.find(({ name }) => name === folder.name);
      const isTwin = same !== undefined && !stored.some(({ id }) => isSameId(id, folder.id));
      if (isTwin) newIds.set(String(folder.id), same.id);
      return !isTwin;
    }),
  );
  return newIds;
}

/** One damaged record doesn't keep the others from the map. */
function addStored(record: MapObject): MapObject[] {
  try {
    // Older versions kept the photo in the notes.
    migrateEmbeddedPhoto(record);
    // Null is the user's choice of no folder; records without the field are older than folders.
    return [record.folderId === null ? addRecord(record) : createMapObject(record)];
  } catch (error) {
    recordError(error, 'load-map-item', 'warn');
    return [];
  }
}

/** Older versions filed tracks with the lines. */
function moveTracks(): void {
  const lines = objectFolders().find(({ name }) => name === defaultFolderName('line'));
  if (!lines) return;
  for (const item of mapObjects()) {
    if (item.type !== 'track' || !isSameId(item.folderId, lines.id)) continue;
    item.folderId = folderIdByName(defaultFolderName('track'));
  }
}
