/** What becomes of a version that the service tells. */
import type { MapObject } from '../../objects/store/map-object';
import { compareLooks } from '../../objects/store/object-fields';
import { type CloudSyncItem, hashOf, timeOf } from './cloud-item';
import type { KnownItem } from './sync-state';

export type PullStep =
  | { kind: 'seen' }
  /** The item here was changed later: it stays, and is sent. */
  | { kind: 'keep' }
  | { kind: 'remove' }
  | { kind: 'apply'; record: Partial<MapObject> };

export function planCloudPull(entry: CloudSyncItem, known?: KnownItem, local?: MapObject): PullStep {
  if (known && known.v >= entry.updatedAt) return { kind: 'seen' };
  const apply = (updatedAt: number): PullStep => ({
    kind: 'apply',
    record: { ...entry.data, id: entry.id, updatedAt },
  });
  const lead = timeOf(local) - entry.updatedAt;
  if (!local || lead < 0) return entry.deleted ? { kind: 'remove' } : apply(entry.updatedAt);

  const hash = hashOf(local);
  const isChanged = hash !== known?.h;
  if (lead > 0 && isChanged) return { kind: 'keep' };
  if (entry.deleted) return { kind: 'remove' };
  const data = entry.data as MapObject;
  if (lead === 0 && hash === hashOf(data)) return apply(entry.updatedAt);
  // Hiding an item leaves its time as it is. Both devices can have the same change from a member of the team: then the one
  // on which the user has hidden the item since, or put it into a folder, is right.
  const isSameToOthers = lead === 0 && compareLooks(local, data) === 0;
  if (isSameToOthers ? known?.own : known && isChanged) return { kind: 'keep' };
  // The new version was made of the one here, which must not win because a clock ran ahead.
  return apply(timeOf(local) + 1);
}
