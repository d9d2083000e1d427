/**
 * Own items go to the TAK links under a uid that holds their id: `QUARL.{peer}.obj.{id}`. What comes back under such a
 * uid, alone or after `tak:`, is an echo of the item, also when another device has sent it.
 */
import { moduleState } from '../../core/module-state';
import type { MapObject, ObjectId } from './map-object';
import { mapObjects, storeRevision } from './object-store';

/** What was drawn on a TAK device belongs to its senders. */
export const isFromTak = (id: ObjectId): boolean => String(id).startsWith('tak:');

/** The form that an id has inside of a uid. */
export const sanitizeUidPart = (id: ObjectId): string => String(id).replace(/[^A-Za-z0-9_-]/g, '-');

export function extractOwnObjectId(uid: unknown): string | null {
  return /^(?:tak:)?QUARL\.[^.]+\.obj\.(.*)$/s.exec(String(uid ?? ''))?.[1] ?? null;
}

type TakNames = { id?: unknown; takUid?: unknown };

const echoedId = ({ id, takUid }: TakNames): string | null => extractOwnObjectId(takUid) ?? extractOwnObjectId(id);

const inUidForm = (items: readonly MapObject[]): Set<string> => new Set(items.map(({ id }) => sanitizeUidPart(id)));

/** Leaves out what came back from TAK of items in the same list. */
export function dropOwnTakEchoes(items: readonly MapObject[]): MapObject[] {
  const own = inUidForm(items.filter((item) => echoedId(item) === null));
  return items.filter((item) => !own.has(echoedId(item) ?? ''));
}

const state = moduleState(() => ({ own: new Set<string>(), revision: -1 }));

/** Whether a record from TAK is an echo of an item on the map. */
export function isOwnTakEcho(record: TakNames): boolean {
  const id = echoedId(record);
  if (id === null) return false;
  // A link sends many echoes in a row, none of which changes the items.
  if (state.revision !== storeRevision()) {
    state.own = inUidForm(mapObjects().filter((item) => extractOwnObjectId(item.id) === null));
    state.revision = storeRevision();
  }
  return state.own.has(id);
}
