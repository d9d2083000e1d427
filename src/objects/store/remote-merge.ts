/** Takes over what other devices add, change and delete: the newer copy of an item wins, and deleted items stay deleted. */
import { moduleState } from '../../core/module-state';
import { followAssignments, leaveToCopy, scheduleDuplicateSweep } from './duplicates';
import { itemFeed, type MergeSource, tellItems } from './item-feed';
import type { MapObject, ObjectId } from './map-object';
import { compareLooks, itemFields } from './object-fields';
import { createMapObject, dropObjects, findObject } from './object-store';
import { keepOwnFields } from './own-fields';
import { extractOwnObjectId, isFromTak, isOwnTakEcho } from './own-tak-ids';
import { scheduleObjectsSave } from './persistence';
import { deletionOf } from './publishing';
import { sanitizeMapObject } from './sanitize-object';
import { itemTombstones } from './tombstones';

/** The fields of a newer copy that the item takes. */
function takenFields(record: MapObject, source: MergeSource): Partial<MapObject> {
  const taken = itemFields.filter(([field, { merge }]) => {
    if (merge === 'own') return source === 'account';
    return !merge || (merge === 'if there' && record[field] != null && record[field] !== '');
  });
  return Object.fromEntries(taken.map(([field]) => [field, record[field]]));
}

const time = (value: unknown): number => Number(value) || 0;

/** Members have nobody who decides for them, as the account does. */
const isMember = (source: MergeSource): boolean => !['tak', 'mesh', 'account'].includes(source);

/** False when the item here is as new as the record. */
function mergeRecord(item: MapObject, record: MapObject, source: MergeSource): boolean {
  const hasTimes = Boolean(item.updatedAt && record.updatedAt);
  const clock = hasTimes || source === 'mesh' || source === 'account' ? 'updatedAt' : 'syncedAt';
  const lead = time(record[clock]) - time(item[clock]);
  // Two members can have changed it at the same time: all keep the same one of both.
  const isNewer = lead === 0 && hasTimes && isMember(source) ? compareLooks(record, item) > 0 : lead > 0;
  if (!isNewer) return false;
  Object.assign(item, takenFields(record, source), { syncedAt: clock === 'updatedAt' ? Date.now() : record.syncedAt });
  return true;
}

/** The item, if the record has changed it. */
function takeRecord(record: MapObject, source: MergeSource): MapObject | undefined {
  if (itemTombstones.blocks(record.id, record.updatedAt)) {
    // The sender doesn't know of the deletion.
    if (source !== 'account' && source !== 'tak') resendDeletions([record.id]);
    return undefined;
  }
  itemTombstones.unbury(record.id);
  const known = findObject(record.id);
  // What others hide from themselves is shown here.
  if (!known) return createMapObject(source === 'account' ? record : { ...record, visible: true });
  return mergeRecord(known, record, source) ? known : undefined;
}

/** The user has hidden it on another device, or put it into a folder. */
function isKnownToOthers(record: MapObject): boolean {
  const item = findObject(record.id);
  return item !== undefined && compareLooks(item, record) === 0;
}

/**
 * Merges records from elsewhere, as one change. What is no usable item, or was deleted here later, changes nothing.
 * Returns the items that are now as they came, also those that were so before.
 */
export function applyRemoteItems(outside: readonly unknown[], source: MergeSource): MapObject[] {
  const records = outside
    .flatMap((each) => sanitizeMapObject(each, source === 'account') ?? [])
    .filter((record) => source !== 'tak' || !isOwnTakEcho(record));
  const isOwn = source === 'account' && records.every(isKnownToOthers);
  const changed = [...new Set(records.flatMap((record) => takeRecord(record, source) ?? []))];
  if (changed.length > 0) {
    tellItems({ changed, from: { link: source }, isOwn });
    scheduleObjectsSave();
  }
  if (records.some(({ id }) => extractOwnObjectId(id) === null)) scheduleDuplicateSweep();
  return records.flatMap((record) => {
    const item = findObject(record.id);
    return item && item.updatedAt === record.updatedAt && compareLooks(item, record) === 0 ? item : [];
  });
}

export const applyRemoteItem = (outside: unknown, source: MergeSource): void =>
  void applyRemoteItems([outside], source);

type RemoteDeletion = { id: ObjectId; time?: number };

/** The account decides about the items that it has. Of TAK devices it has old deletions alone, from earlier versions. */
const isDecided = (id: ObjectId, source: MergeSource): boolean => source === 'account' && !isFromTak(id);

/** The item, if this deletes it. What has changed after a deletion stays. */
function takeDeletion({ id, time: deletedAt }: RemoteDeletion, source: MergeSource) {
  const item = findObject(id);
  const now = deletionOf(item ?? { id, updatedAt: 0 }).time;
  const told = deletedAt ?? now;
  if (!isDecided(id, source) && time(item?.updatedAt) > told) return [];
  if (source === 'tak' && !item) return []; // of a device
  // The clock of another user may run years ahead.
  const deletion = itemTombstones.bury(id, source === 'account' ? told : Math.min(told, now));
  // What is gone doesn't come back, also where the clock that changed it last runs ahead of that of the deletion.
  return item ? [{ item, time: Math.max(deletion, time(item.updatedAt)) }] : [];
}

/** Removes items that were deleted elsewhere, as one change. */
export function removeRemoteObjects(deletions: readonly RemoteDeletion[], source: MergeSource): void {
  const gone = deletions.flatMap((deletion) => takeDeletion(deletion, source));
  if (gone.length === 0) return;
  const items = gone.map(({ item }) => item);
  items.forEach(leaveToCopy);
  keepOwnFields(items);
  dropObjects(items);
  const removed = gone.map(({ item: { id }, time }) => ({ id, time }));
  tellItems({ changed: followAssignments(), removed, from: { link: source } });
  scheduleObjectsSave();
  resendDeletions(items.map(({ id }) => id));
}

export const removeRemoteObject = (id: ObjectId, source: MergeSource, time?: number): void =>
  removeRemoteObjects([{ id, time }], source);

const state = moduleState(() => ({
  /** The deletions passed on in the last 30 seconds, and whether each was asked for again since. */
  passedOn: new Map<string, boolean>(),
}));

/**
 * Passes deletions on to all links with their first times, unless the items are back. Once in 30 seconds is enough: who
 * asks meanwhile is answered after them.
 */
function resendDeletions(ids: readonly ObjectId[]): void {
  const removed = ids.flatMap((id) => {
    const time = itemTombstones.get(id);
    if (time === null) return [];
    const isAgain = state.passedOn.has(String(id));
    state.passedOn.set(String(id), isAgain);
    return isAgain ? [] : [{ id, time }];
  });
  if (removed.length === 0) return;
  setTimeout(() => {
    const asked = removed.filter(({ id }) => state.passedOn.get(String(id)));
    for (const { id } of removed) state.passedOn.delete(String(id));
    resendDeletions(asked.map(({ id }) => id));
  }, 30_000);
  itemFeed.tell({ changed: [], removed, from: 'here', isOwn: false }); // nothing new for the journal
}
