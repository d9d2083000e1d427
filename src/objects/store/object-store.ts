/** The lists of map items, folders and search periods. Everyone reads them; they change through this folder alone. */
import { toLatLng } from '../../core/geo/geo-helpers';
import { createListeners } from '../../core/listeners';
import { moduleState } from '../../core/module-state';
import { makeRandomId } from '../../core/random-id';
import {
  isSameId,
  type MapFolder,
  type MapObject,
  type NewMapObject,
  type ObjectId,
  type SearchPeriod,
} from './map-object';
import { kindOf, kindTitle } from './object-kinds';

/** `now` follows what the user did, `soon` one of many changes that arrive together. */
export type ChangePace = 'now' | 'soon';

const state = moduleState(() => ({
  objects: [] as MapObject[],
  objectsById: new Map<string, MapObject>(),
  /** How many items there are of each kind. */
  kindCounts: new Map<string, number>(),
  folders: [] as MapFolder[],
  periods: [] as SearchPeriod[],
  revision: 0,
}));
const listeners = createListeners<[ChangePace]>('draw-map-items');

export const mapObjects = (): readonly MapObject[] => state.objects;
export const objectFolders = (): readonly MapFolder[] => state.folders;
export const opPeriods = (): readonly SearchPeriod[] => state.periods;

export const findObject = (id: unknown): MapObject | undefined => state.objectsById.get(String(id));
export const findFolder = (id: unknown): MapFolder | undefined =>
  state.folders.find((folder) => isSameId(folder.id, id));
export const findPeriod = (id: unknown): SearchPeriod | undefined =>
  state.periods.find((period) => isSameId(period.id, id));

function addToIndex(item: MapObject): void {
  state.objectsById.set(String(item.id), item);
  state.kindCounts.set(item.type, (state.kindCounts.get(item.type) ?? 0) + 1);
}

export function replaceObjects(objects: MapObject[]): void {
  state.objects = objects;
  state.objectsById.clear();
  state.kindCounts.clear();
  objects.forEach(addToIndex);
  state.revision++;
}
/** The items as they are in the list now: another page's changes may have replaced the records. */
export const currentObjects = (items: readonly Pick<MapObject, 'id'>[]): Set<MapObject> =>
  new Set(items.flatMap(({ id }) => findObject(id) ?? []));

/** Takes items out of the list; nothing is published. */
export function dropObjects(dropped: readonly MapObject[]): void {
  const gone = currentObjects(dropped);
  if (gone.size === 0) return;
  state.objects = state.objects.filter((item) => !gone.has(item));
  for (const { id, type } of gone) {
    state.objectsById.delete(String(id));
    state.kindCounts.set(type, (state.kindCounts.get(type) ?? 1) - 1);
  }
  state.revision++;
}
export function replaceFolders(folders: MapFolder[]): void {
  state.folders = folders;
}
export function replacePeriods(periods: SearchPeriod[]): void {
  state.periods = periods;
}

/** Grows with every change of the items: what was computed from them holds as long as it stays the same. */
export const storeRevision = (): number => state.revision;

/** Tells the list and the map layers that something is to be drawn again. */
export function announceChange(pace: ChangePace): void {
  state.revision++;
  listeners.tell(pace);
}

export const onObjectsChange = listeners.add;

/** A new id for an item, folder or search period: the time and a random fraction, which alone repeats too often. */
export function makeId(): ObjectId {
  let id = Date.now() + Math.random();
  while (findObject(id) || findFolder(id) || findPeriod(id)) id++;
  return id;
}

/** The folder of exactly this name. A missing one is made, but not saved. */
export function folderIdByName(name: string): ObjectId | undefined {
  if (!name) return undefined;
  const known = state.folders.find((folder) => folder.name === name);
  if (known) return known.id;
  const folder = { id: makeRandomId(), name, visible: true };
  state.folders.push(folder);
  return folder.id;
}

/** Adds an item, completes it and files it by its kind unless it names a folder. It is neither announced, saved nor published. */
export const createMapObject = (record: NewMapObject): MapObject =>
  addRecord({ ...record, folderId: record.folderId || folderIdByName(kindOf(record.type).folder) });

/** Null is the user's choice of no folder; records without the field are older than folders. */
export const addSavedItem = (record: NewMapObject): MapObject =>
  record.folderId === null ? addRecord(record) : createMapObject(record);

/** As `createMapObject`, but the item stays in no folder when it names none. */
export function addRecord(record: NewMapObject): MapObject {
  const now = Date.now();
  // A highlight carries its look with it, also to where it isn't known.
  const look = record.type === 'highlight' ? kindOf(record.type) : record;
  const item: MapObject = {
    ...record,
    id: record.id && !findObject(record.id) ? record.id : makeId(),
    name: record.name || `${kindTitle(record.type)} ${(state.kindCounts.get(record.type) ?? 0) + 1}`,
    color: record.color || look.color,
    fillOpacity: record.fillOpacity ?? look.fillOpacity,
    visible: record.visible !== false,
    createdAt: record.createdAt ?? now,
    updatedAt: record.updatedAt ?? now,
    latlng: record.latlng && toLatLng(record.latlng),
    latlngs: record.latlngs?.map((point) => toLatLng(point)),
  };
  state.objects.push(item);
  addToIndex(item);
  state.revision++;
  return item;
}
