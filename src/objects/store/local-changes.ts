/** The one way in which a change made on this device is published, drawn and saved. */

import { addTwin, findTwin, keepTwins, updateTwins } from './fingerprints';
import { noteChange } from './item-journal';
import type { MapObject, NewMapObject } from './map-object';
import { addToFolder, announceChange } from './object-store';
import { persistMapItems } from './persistence';
import { broadcastObjectDelete, broadcastObjectUpsert } from './publishing';

const manyItems = 200;

/** `ownChanged` are items of which others don't see the change, such as their folder and whether they are shown. */
type Change = Partial<Record<'changed' | 'removed' | 'ownChanged', readonly MapObject[]>>;

/**
 * To be called once after each action of the user: every changed or added and every removed item is published once.
 * False when it could not be saved.
 */
export function commitChange({ changed = [], removed = [], ownChanged = [] }: Change = {}): Promise<boolean> {
  changed.forEach(broadcastObjectUpsert);
  removed.forEach(broadcastObjectDelete);
  noteChange([...changed, ...ownChanged], removed);
  // The task that adds thousands is long enough without their drawing.
  announceChange(changed.length > manyItems ? 'soon' : 'now');
  return persistMapItems();
}

/** Adds an item, unless the map has the same one already, which is then returned. */
export const addMapObject = (record: NewMapObject, add = addToFolder): MapObject => addMapObjects([record], add)[0];

/** Many items with one save and one redraw. */
export function addMapObjects(records: readonly NewMapObject[], add = addToFolder): MapObject[] {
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
