/** What is to be sent of an item that has changed here. */
import type { MapObject } from '../../objects/store/map-object';
import { type CloudSyncItem, hashCloudItem, hashOf, timeOf, toCloudItemData } from './cloud-item';
import type { KnownItem } from './sync-state';

export type PlannedPush = {
  entry: CloudSyncItem;
  /** What is known of the item once the service has it. */
  known: KnownItem;
  /** In characters. */
  size: number;
};

/** Milliseconds by which a clock that runs ahead can make a version newer than those of others. */
const maxAhead = 60_000;
const deletionSize = 64;

/** `deletedAt` counts when there is no such item here. Null when the service has all there is to know. */
export function planCloudPush(
  id: string,
  { known, local, deletedAt, now }: { known?: KnownItem; local?: MapObject; deletedAt: number | null; now: number },
): PlannedPush | null {
  /** Above the version that the service has, or it would be refused. */
  const versionOf = (time: number): number => Math.max(Math.min(time, now + maxAhead), known ? known.v + 1 : 1);
  if (!local) {
    if (!deletedAt || !isNewDeletion(deletedAt, known)) return null;
    const updatedAt = versionOf(deletedAt);
    return { entry: { id, updatedAt, deleted: true }, known: { v: updatedAt, h: '', dead: true }, size: deletionSize };
  }
  if (known?.dead && known.v >= timeOf(local)) return null; // an old copy of what was deleted since
  const data = toCloudItemData(local);
  const text = JSON.stringify(data);
  const h = hashCloudItem(text);
  if (known?.h === h || hasOnlyItsTime(local, known)) return null;
  const time = timeOf(local);
  const updatedAt = versionOf(time);
  return {
    entry: { id, updatedAt, data },
    known: { v: updatedAt, h, ...(updatedAt > time && { t: time }) },
    size: text.length,
  };
}

/** The user's other devices also reach this one nearby, and bring the item back as the account has it. */
const hasOnlyItsTime = (local: MapObject, known?: KnownItem): boolean =>
  known?.t !== undefined && timeOf(local) === known.v && hashOf({ ...local, updatedAt: known.t }) === known.h;

/** Whether the item was here in the version that is known, or was deleted later than that. */
function isNewDeletion(deletedAt: number, known?: KnownItem): boolean {
  if (known?.h !== '') return true;
  return known.dead ? deletedAt > known.v : deletedAt >= known.v;
}

/** What a connection breaks off is sent again, so batches are small enough for the slowest. */
const maxBatch = { entries: 100, size: 256 * 1024 };

export const fitsBatch = (batch: readonly PlannedPush[], { size }: PlannedPush): boolean =>
  batch.length === 0 ||
  (batch.length < maxBatch.entries && batch.reduce((sum, planned) => sum + planned.size, size) <= maxBatch.size);
