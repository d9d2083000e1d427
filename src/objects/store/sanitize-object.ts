/** Makes an item of a record from outside: peers, TAK links, radios, the account and plugins. */
import { isRecord } from '../../core/is-record';
import type { MapObject } from './map-object';
import { itemFields } from './object-fields';

/** Enough for wrong dates, such as in the year 9999. The limit moves with the clock: no change could be later than a fixed one. */
const longestLead = 1e15; // ms

/**
 * Null for a record that can't be used. Fields that the app doesn't know pass as they are. `isWhole` leaves the user's own
 * texts and lists as long as they are.
 */
export function sanitizeMapObject(record: unknown, isWhole = false): MapObject | null {
  if (!isRecord(record)) return null;
  // Copied by spreading, which leaves the prototype alone. An item can only be on the move here.
  const { _moving, ...item } = record;
  for (const [field, { read }] of itemFields) {
    if (read && item[field] !== undefined) item[field] = read(item[field], isWhole);
  }
  if (!item.id || !(item.latlng || item.latlngs)) return null;
  if (Number(item.updatedAt) > Date.now() + longestLead) return null;
  const { type, name = '', color = null, visible = true } = item;
  return { ...item, type: type ?? 'marker', name, color, visible } as MapObject;
}
