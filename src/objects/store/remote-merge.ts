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

/** The item, if the record has changed it. */
function takeRecord(record: MapObject, source: MergeSource): MapObject | undefined {
  if (itemTombstones.blocks(record.id, record.updatedAt)) {
    // The sender doesn't know of the deletion.
    if (source !== 'account' && source !== 'tak') resendDelete(record.id);
    return undefined;
  }
  itemTombstones.unbury(record.id);
  const known = findObject(record.id);
  if (!known) return createMapObject(record);
  return mergeRecord(known, record, source) ? known : undefined;
}

/** Merges records from elsewhere, as one change. What is no usable item, or was deleted here later, changes nothing. */
export function applyRemoteItems(outside: readonly unknown[], source: MergeSource): void {
  const records = outside
    .flatMap((each) => sanitizeMapObject(each, source === 'account') ?? [])
    .filter((record) => source !== 'tak' || !isOwnTakEcho(record));
  const changed = [...new Set(records.flatMap((record) => takeRecord(record, source) ?? []))];
  if (changed.length > 0) {
    tellItems({ changed, from: { link: source } });
    scheduleObjectsSave();
  }
  if (records.some(({ id }) => extractOwnObjectId(id) === null)) scheduleDuplicateSweep();
}

export const applyRemoteItem = (outside: unknown, source: MergeSource): void => applyRemoteItems([outside], source);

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
