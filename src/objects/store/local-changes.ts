/** The one way in which items are added and changed on this device: they are published, drawn and saved. */
import { addTwin, findTwin, keepTwins, updateTwins } from './fingerprints';
import type { MapObject, NewMapObject } from './map-object';
import { announceChange, createMapObject, currentObjects } from './object-store';
import { persistMapItems } from './persistence';
import { type OwnChange, publishChange } from './publishing';

const manyItems = 200;

/** For the functions of this folder, once in each. False when it could not be saved. */
export function commitChange(change: OwnChange = {}): Promise<boolean> {
  publishChange(change);
  // The task that adds thousands is long enough without their drawing.
  announceChange((change.changed?.length ?? 0) > manyItems ? 'soon' : 'now');
  return persistMapItems();
}

/** The kind stays, and the time of the change is set with it. */
export type ItemChanges = Partial<Omit<MapObject, 'id' | 'type' | 'updatedAt' | '_moving'>>;

/** The same changes for every item, or what each one's present fields make of it. */
type ChangeEach = ItemChanges | ((item: MapObject) => ItemChanges);

/** Writes into the records as they are now: others may have changed or deleted the items. Returns those it changed. */
export const writeItems = (items: readonly Pick<MapObject, 'id'>[], changes: ChangeEach): MapObject[] =>
  [...currentObjects(items)].filter((item) => {
    const fields = typeof changes === 'function' ? changes(item) : changes;
    Object.assign(item, fields);
    return Object.keys(fields).length > 0;
  });

/**
 * Changes items: only the fields that are given, since others may be changing the rest. Those that have changed are
 * returned, and are published, drawn and saved together; with `isOwn` others don't see it.
 */
export function changeItems(
  items: readonly Pick<MapObject, 'id'>[],
  changes: ChangeEach,
  { isOwn = false } = {},
): MapObject[] {
  const changed = writeItems(items, changes);
  if (changed.length > 0) void commitChange({ changed, isOwn });
  return changed;
}

/** Adds what the user has just made, also where the map has the same already. */
export function addNewItem(record: NewMapObject): MapObject {
  const item = createMapObject(record);
  void commitChange({ changed: [item] });
  return item;
}

/** Adds an item, unless the map has the same one already, which is then returned. */
export const addMapObject = (record: NewMapObject, add = createMapObject): MapObject => addMapObjects([record], add)[0];

/** Many items with one save and one redraw. */
export function addMapObjects<Item extends NewMapObject>(
  records: readonly Item[],
  add: (record: Item) => MapObject = createMapObject,
): MapObject[] {
  updateTwins();
  const added: MapObject[] = [];
  const items = records.map((record) => {
    const twin = record.id ? null : findTwin(record);
    if (twin) return twin;
    const item = add(record);
    addTwin(item);
    added.push(item);
    return item;
  });
  if (added.length > 0) void commitChange({ changed: added });
  keepTwins();
  return items;
}
