/** Takes over what other devices add, change and delete: the newer copy of an item wins, and deleted items stay deleted. */
import { moduleState } from '../../core/module-state';
import { leavePhotoToCopy, scheduleDuplicateSweep } from './duplicates';
import { sendDeleteToTeam } from './item-hooks';
import type { MapObject, ObjectId } from './map-object';
import { createMapObject, dropObjects, findObject } from './object-store';
import { extractOwnObjectId, isOwnTakEcho } from './own-tak-ids';
import { scheduleObjectsSave } from './persistence';
import { sendSoon } from './publishing';
import { sanitizeMapObject } from './sanitize-object';
import { itemTombstones } from './tombstones';

/** `tak` for a TAK link, `mesh` for a radio, `account` for cloud sync, or the id of the peer who sent it. */
export type MergeSource = string;

/** Taken over as they are: what the newer copy lacks, the item loses. */
const replacedFields = [
  'name',
  'desc',
  'color',
  'visible',
  'sar',
  'clue',
  'pinIcon',
  'bearing',
  'customRadii',
  'rings',
  'spacing',
  'fillOpacity',
  'thickness',
  'b1',
  'b2',
  'outer',
  'inner',
  'folderId',
] as const satisfies (keyof MapObject)[];

/** Taken over where the newer copy has them. The kind, the photo and a track's times never change. */
const keptFields = [
  'takUid',
  'takType',
  'iconSize',
  'createdAt',
  'updatedAt',
  'radius',
  'latlng',
  'latlngs',
] as const satisfies (keyof MapObject)[];

const time = (value: unknown): number => Number(value) || 0;

/** False when the item here is as new as the record. */
function mergeRecord(item: MapObject, record: MapObject, source: MergeSource): boolean {
  const hasTimes = Boolean(item.updatedAt && record.updatedAt);
  const clock = hasTimes || source === 'mesh' || source === 'account' ? 'updatedAt' : 'syncedAt';
  if (time(record[clock]) <= time(item[clock])) return false;
  const taken = [...replacedFields, ...keptFields.filter((field) => record[field] != null && record[field] !== '')];
  const changes = Object.fromEntries(taken.map((field) => [field, record[field]]));
  Object.assign(item, changes, { syncedAt: clock === 'updatedAt' ? Date.now() : record.syncedAt });
  return true;
}

/** Merges one record from elsewhere. What is no usable item, or was deleted here later, changes nothing. */
export function applyRemoteItem(outside: unknown, source: MergeSource): void {
  const record = sanitizeMapObject(outside);
  if (!record || (source === 'tak' && isOwnTakEcho(record))) return;
  if (itemTombstones.blocks(record.id, record.updatedAt)) {
    // The sender doesn't know of the deletion.
    if (source !== 'account' && source !== 'tak') resendDelete(record.id);
    return;
  }
  itemTombstones.unbury(record.id);
  const item = findObject(record.id);
  if (!item) scheduleObjectsSave([createMapObject(record)]);
  else if (mergeRecord(item, record, source)) scheduleObjectsSave([item]);
  if (extractOwnObjectId(record.id) === null) scheduleDuplicateSweep();
}

/** Removes an item that was deleted elsewhere at this time. */
export function removeRemoteObject(id: ObjectId, source: MergeSource, deletedAt?: number): void {
  const item = findObject(id);
  // Devices whose clocks run ahead may hold copies that are newer than now.
  if (source !== 'tak') itemTombstones.bury(id, deletedAt ?? Math.max(Date.now(), time(item?.updatedAt)));
  if (!item) return;
  leavePhotoToCopy(item);
  dropObjects([item]);
  scheduleObjectsSave();
  if (source !== 'tak') resendDelete(id);
}

const state = moduleState(() => ({ resentDeletes: new Set<string>() }));

/** Passes a deletion on to the other links, at most once in 30 seconds. */
export function resendDelete(id: ObjectId): void {
  const key = String(id);
  if (state.resentDeletes.has(key)) return;
  state.resentDeletes.add(key);
  const forget = () => state.resentDeletes.delete(key);
  setTimeout(forget, 30_000);
  sendSoon(() => {
    try {
      sendDeleteToTeam(id);
    } catch (error) {
      forget();
      throw error;
    }
  });
}
