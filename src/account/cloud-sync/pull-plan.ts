/** What becomes of a version that the service tells. */
import type { MapObject } from '../../objects/store/map-object';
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
  if (lead === 0 && hash === hashOf(entry.data as MapObject)) return apply(entry.updatedAt);
  // Hiding an item leaves its time as it is.
  if (known && isChanged) return { kind: 'keep' };
  // The new version was made of the one here, which must not win because a clock ran ahead.
  return apply(timeOf(local) + 1);
}
