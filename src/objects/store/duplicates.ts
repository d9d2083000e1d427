/** Removes copies that arrived under another id, and what TAK links sent back of own items. */
import { groupBy } from '../../core/group-by';
import { moduleState } from '../../core/module-state';
import { detailsOf, objectFingerprint, roughFingerprint } from './fingerprints';
import { tellItems } from './item-feed';
import type { MapObject } from './map-object';
import { dropObjects, mapObjects } from './object-store';
import { dropOwnTakEchoes } from './own-tak-ids';
import { scheduleObjectsSave } from './persistence';
import { deletionOf, publishChange } from './publishing';

type DuplicateGroup = { keep: MapObject; drop: MapObject[] };

/** Every device keeps the same one: that whose id comes first as text. */
const byIdText = (a: MapObject, b: MapObject): number => (String(a.id) < String(b.id) ? -1 : 1);

/** Items of the same fingerprint. Those from TAK belong to their senders and are left alone. */
export function groupDuplicateObjects(items: readonly MapObject[]): DuplicateGroup[] {
  const own = items.filter(({ id }) => !String(id).startsWith('tak:'));
  const similar = [...groupBy(own, roughFingerprint).values()].filter((group) => group.length > 1);
  const same = similar.flatMap((group) => [...groupBy(group, (item) => objectFingerprint(item)).values()]);
  return same
    .filter((group) => group.length > 1)
    .map((group) => {
      const [keep, ...drop] = group.sort(byIdText);
      return { keep, drop };
    });
}

/** The copies that can go. A photo that only a copy has moves to the item that stays; one with another photo is no copy. */
function findCopies(items: readonly MapObject[]): MapObject[] {
  const groups = groupDuplicateObjects(items).flatMap(({ keep, drop }) => [
    ...groupBy([keep, ...drop], detailsOf).values(),
  ]);
  return groups.flatMap(([keep, ...copies]) => {
    const photo = keep.photo || copies.find((copy) => copy.photo)?.photo;
    if (photo !== keep.photo) {
      Object.assign(keep, { photo });
      tellItems({ changed: [keep], isOwn: true });
    }
    const photos = new Set([keep.photo]);
    return copies.filter(({ photo }) => {
      if (!photo || photos.has(photo)) return true;
      photos.add(photo);
      return false;
    });
  });
}

/** Photos stay on the device: another one that removes this item as a copy doesn't know what it holds. */
export function leavePhotoToCopy({ name, photo }: MapObject): void {
  if (photo) findCopies(mapObjects().filter((item) => item.name === name));
}

/** Whether anything was removed. */
export function sweepEchoesAndDuplicates(): boolean {
  const items = dropOwnTakEchoes(mapObjects());
  const others = new Set(items);
  const echoes = mapObjects().filter((item) => !others.has(item));
  const copies = findCopies(items);
  if (echoes.length + copies.length === 0) return false;
  dropObjects([...echoes, ...copies]);
  tellItems({ removed: echoes.map(deletionOf), isOwn: true });
  publishChange({ removed: copies });
  scheduleObjectsSave();
  return true;
}

const state = moduleState(() => ({ sweep: undefined as ReturnType<typeof setTimeout> | undefined }));

/** Once no more items have arrived for a moment. */
export function scheduleDuplicateSweep(): void {
  clearTimeout(state.sweep);
  state.sweep = setTimeout(sweepEchoesAndDuplicates, 1500);
}
