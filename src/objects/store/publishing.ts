/** Gives changes made here their times and tells of them. */
import { tellItems } from './item-feed';
import type { MapObject } from './map-object';
import { itemTombstones } from './tombstones';

/** The time of a deletion made now. The last change can come from a device whose clock runs ahead: it is gone all the same. */
export const deletionOf = ({ id, updatedAt }: Pick<MapObject, 'id' | 'updatedAt'>) => ({
  id,
  time: Math.max(Date.now(), Number(updatedAt) || 0),
});

/** Every change has a later time than the one before and than a deletion, also when the clock went back. */
function renewTime(item: MapObject): void {
  const deletedAt = itemTombstones.get(item.id) ?? 0;
  const updatedAt = Math.max(Date.now(), (Number(item.updatedAt) || 0) + 1, deletedAt + 1);
  Object.assign(item, { updatedAt });
  itemTombstones.unbury(item.id);
}

/** With `isOwn` others don't see the change: the items keep their times. */
export type OwnChange = { changed?: readonly MapObject[]; removed?: readonly MapObject[]; isOwn?: boolean };

/** Tells of a change that was made here. */
export function publishChange({ changed = [], removed = [], isOwn = false }: OwnChange): void {
  if (!isOwn) changed.forEach(renewTime);
  const deletions = removed.map(deletionOf).map(({ id, time }) => ({ id, time: itemTombstones.bury(id, time) }));
  if (changed.length > 0) itemTombstones.waitForItems(removed.map(({ id }) => id));
  tellItems({ changed, removed: deletions, isOwn });
}
