/** Tells what TAK devices have changed of an item from what they can't carry, such as its pin, long notes and many points. */

import type { MapObject } from '../../objects/store/map-object';
import { compareLooks } from '../../objects/store/object-fields';
import { decodeCotInput } from './decode';
import { cotRecordToMapObject } from './read-drawing';
import { mapObjectToCotXml } from './write-item';

/** An item as TAK devices have it, and send it back. */
export function throughTak(item: MapObject): MapObject | null {
  const record = decodeCotInput(mapObjectToCotXml({ ...item, visible: true }, { selfUid: '' }));
  return record?.type === 'cot_detection' ? cotRecordToMapObject(record) : null;
}

/** The fields of a drawing that are others than in the item, and than in what TAK devices have got of it. */
export function drawnChanges(item: MapObject, drawn: MapObject): Partial<MapObject> {
  const copies = [item, throughTak(item) ?? item];
  const isChanged = ([field, value]: [string, unknown]): boolean =>
    copies.every((copy) => {
      const [theirs, ours] = [value, copy[field as keyof MapObject]].map((each) => ({ [field]: each }) as MapObject);
      return compareLooks(theirs, ours) !== 0;
    });
  return Object.fromEntries(Object.entries(drawn).filter(isChanged));
}
