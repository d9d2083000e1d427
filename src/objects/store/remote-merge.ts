/** Takes over what other devices add, change and delete: the newer copy of an item wins, and deleted items stay deleted. */
import { moduleState } from '../../core/module-state';
import { leavePhotoToCopy, scheduleDuplicateSweep } from './duplicates';
import { itemFeed, type MergeSource, tellItems } from './item-feed';
import type { MapObject, ObjectId } from './map-object';
import { itemFields } from './object-fields';
import { createMapObject, dropObjects, findObject } from './object-store';
import { extractOwnObjectId, isOwnTakEcho } from './own-tak-ids';
import { scheduleObjectsSave } from './persistence';
import { deletionOf } from './publishing';
import { sanitizeMapObject } from './sanitize-object';
import { itemTombstones } from './tombstones';

/** The fields of a newer copy that the item takes. */
function takenFields(record: MapObject): Partial<MapObject> {
  const taken = itemFields.filter(
    ([field, { merge }]) => !merge || (merge === 'if there' && record[field] != null && record[field] !== ''),
  );
  return Object.fromEntries(taken.map(([field]) => [field, record[field]]));
}

const time = (value: unknown): number => Number(value) || 0;

/** False when the item here is as new as the record. */
function mergeRecord(item: MapObject, record: MapObject, source: MergeSource): boolean {
  const hasTimes = Boolean(item.updatedAt && record.updatedAt);
  const clock = hasTimes || source === 'mesh' || source === 'account' ? 'updatedAt' : 'syncedAt';
  if (time(record[clock]) <= time(item[clock])) return false;
  Object.assign(item, takenFields(record), { syncedAt: clock === 'updatedAt' ? Date.now() : record.syncedAt });
  return true;
}

/** Merges one record from elsewhere. What is no usable item, or was deleted here later, changes nothing. */
export function applyRemoteItem(outside: unknown, source: MergeSource): void {
  const record = sanitizeMapObject(outside, source === 'account');
  if (!record || (source === 'tak' && isOwnTakEcho(record))) return;
  if (itemTombstones.blocks(record.id, record.updatedAt)) {
    // The sender doesn't know of the deletion.
    if (source !== 'account' && source !== 'tak') resendDelete(record.id);
    return;
  }
  itemTombstones.unbury(record.id);
  const known = findObject(record.id);
  if (!known || mergeRecord(known, record, source)) {
    tellItems({ changed: [known ?? createMapObject(record)], from: { link: source } });
    scheduleObjectsSave();
  }
  if (extractOwnObjectId(record.id) === null) scheduleDuplicateSweep();
}

/** Removes an item that was deleted elsewhere at this time. */
export function removeRemoteObject(id: ObjectId, source: MergeSource, deletedAt?: number): void {
  const item = findObject(id);
  const now = deletionOf(item ?? { id, updatedAt: 0 }).time;
  const deletion = source === 'tak' ? now : itemTombstones.bury(id, deletedAt ?? now);
  if (!item) return;
  leavePhotoToCopy(item);
  dropObjects([item]);
  // What is gone doesn't come back, also where the clock that changed it last runs ahead of that of the deletion.
  tellItems({ removed: [{ id: item.id, time: Math.max(deletion, time(item.updatedAt)) }], from: { link: source } });
  scheduleObjectsSave();
  if (source !== 'tak') resendDelete(item.id);
}

const state = moduleState(() => ({ resentDeletes: new Set<string>() }));

/** Passes a deletion on to all links with its first time, at most once in 30 seconds. */
export function resendDelete(id: ObjectId): void {
  const key = String(id);
  if (state.resentDeletes.has(key)) return;
  state.resentDeletes.add(key);
  setTimeout(() => state.resentDeletes.delete(key), 30_000);
  const removed = [{ id, time: itemTombstones.get(id) ?? Date.now() }];
  itemFeed.tell({ changed: [], removed, from: 'here', isOwn: false }); // nothing new for the journal
}
