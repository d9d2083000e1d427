/** Removes copies that arrived under another id, and what TAK links sent back of own items. */
import { groupBy } from '../../core/group-by';
import { moduleState } from '../../core/module-state';
import { detailsOf, objectFingerprint, roughFingerprint } from './fingerprints';
import { tellItems } from './item-feed';
import { writeItems } from './local-changes';
import type { MapObject, ObjectId } from './map-object';
import { isAssignmentKind } from './object-kinds';
import { currentObjects, dropObjects, findObject, mapObjects } from './object-store';
import { dropOwnTakEchoes, isFromTak } from './own-tak-ids';
import { scheduleObjectsSave } from './persistence';
import { deletionOf, publishChange } from './publishing';

type DuplicateGroup = { keep: MapObject; drop: MapObject[] };

/** Every device keeps the same one: that whose id comes first as text. */
const byIdText = (a: MapObject, b: MapObject): number => (String(a.id) < String(b.id) ? -1 : 1);

/** Items of the same fingerprint. Those from TAK belong to their senders and are left alone. */
export function groupDuplicateObjects(items: readonly MapObject[]): DuplicateGroup[] {
  const own = items.filter(({ id }) => !isFromTak(id));
  const similar = [...groupBy(own, roughFingerprint).values()].filter((group) => group.length > 1);
  const same = similar.flatMap((group) => [...groupBy(group, (item) => objectFingerprint(item)).values()]);
  return same
    .filter((group) => group.length > 1)
    .map((group) => {
      const [keep, ...drop] = group.sort(byIdText);
      return { keep, drop };
    });
}

type Copy = { copy: MapObject; kept: MapObject };

/** The copies that can go. A photo that only a copy has moves to the item that stays; one with another photo is no copy. */
function findCopies(items: readonly MapObject[]): Copy[] {
  const groups = groupDuplicateObjects(items).flatMap(({ keep, drop }) => [
    ...groupBy([keep, ...drop], detailsOf).values(),
  ]);
  return groups.flatMap(([kept, ...copies]) => {
    const photo = kept.photo || copies.find((copy) => copy.photo)?.photo;
    if (photo !== kept.photo) {
      Object.assign(kept, { photo });
      tellItems({ changed: [kept], isOwn: true });
    }
    const photos = new Set([kept.photo]);
    return copies.flatMap((copy) => {
      if (copy.photo && !photos.has(copy.photo)) {
        photos.add(copy.photo);
        return [];
      }
      return { copy, kept };
    });
  });
}

const state = moduleState(() => ({
  sweep: undefined as ReturnType<typeof setTimeout> | undefined,
  /** By the id of a copy that is gone, the item that stays: clues can still name the copy as their assignment. */
  heirs: new Map<string, ObjectId>(),
}));

/** Another device that removes this item as a copy doesn't know its photo, nor each clue that names it. */
export function leaveToCopy(item: MapObject): void {
  if (!item.photo && !isAssignmentKind(item.type)) return;
  const copies = findCopies(mapObjects().filter(({ name }) => name === item.name));
  const own = copies.find(({ copy }) => copy === item);
  if (own) state.heirs.set(String(item.id), own.kept.id);
}

function dropCopies(items: readonly MapObject[]): MapObject[] {
  const found = findCopies(items);
  for (const { copy, kept } of found) state.heirs.set(String(copy.id), kept.id);
  const copies = found.map(({ copy }) => copy);
  dropObjects(copies);
  return copies;
}

/** Clues of an assignment that went as a copy name the one that stays. Returns them; whoever calls this tells of them. */
export const followAssignments = (): MapObject[] =>
  writeItems(
    mapObjects().filter(({ clue }) => clue?.assignmentId),
    ({ clue }) => {
      let id: unknown = clue?.assignmentId;
      while (!findObject(id) && state.heirs.has(String(id))) id = state.heirs.get(String(id));
      return id === clue?.assignmentId ? {} : { clue: { ...clue, assignmentId: String(id) } };
    },
  );

/** Whether there was anything to do. */
export function sweepEchoesAndDuplicates(): boolean {
  const items = dropOwnTakEchoes(mapObjects());
  const others = new Set(items);
  const echoes = mapObjects().filter((item) => !others.has(item));
  dropObjects(echoes);
  const copies = dropCopies(items);
  const clues = followAssignments();
  if (clues.length > 0) copies.push(...dropCopies(mapObjects())); // only now are the clues of both the same
  if (echoes.length + copies.length + clues.length === 0) return false;
  tellItems({ removed: echoes.map(deletionOf), isOwn: true });
  publishChange({ changed: [...currentObjects(clues)], removed: copies });
  scheduleObjectsSave();
  return true;
}

/** Once no more items have arrived for a moment. */
export function scheduleDuplicateSweep(): void {
  clearTimeout(state.sweep);
  state.sweep = setTimeout(sweepEchoesAndDuplicates, 1500);
}
