/** Recognises items of the same content: what an import or a plugin adds may be on the map already. */
import { groupBy } from '../../core/group-by';
import { moduleState } from '../../core/module-state';
import { assignmentFieldKeys, clueFieldKeys, type MapObject, type NewMapObject } from './map-object';
import { kindOf } from './object-kinds';
import { mapObjects, storeRevision } from './object-store';

const roundCoordinate = (value: unknown): number | null =>
  Number.isFinite(Number(value ?? Number.NaN)) ? Math.round(Number(value) * 1e6) / 1e6 : null;

/** A record, or a pair of latitude and longitude. */
const roundPoint = (point: unknown): (number | null)[] => {
  const { lat, lng } = Array.isArray(point)
    ? { lat: point[0], lng: point[1] }
    : (point as MapObject['latlng'] & object);
  return [roundCoordinate(lat), roundCoordinate(lng)];
};

/** Of an area without the first corner at its end, which files repeat. */
function roundLine({ type, latlngs }: NewMapObject): (number | null)[][] | undefined {
  const points = latlngs?.map(roundPoint);
  const isClosed = points && points.length > 3 && String(points[0]) === String(points.at(-1));
  return isClosed && kindOf(type).shape === 'area' ? points.slice(0, -1) : points;
}

const text = (value: unknown): string => String(value ?? '').trim();

/** Null for what has no place. A point alone stands for the item's place, also when it has a line. */
export function objectFingerprint(item: NewMapObject | null | undefined, withColor = true): string | null {
  if (!item || typeof item !== 'object' || !(item.latlng || item.latlngs)) return null;
  return JSON.stringify([
    String(item.type ?? 'marker'),
    text(item.name),
    text(item.desc),
    withColor ? String(item.color ?? '').toLowerCase() : '',
    item.latlng ? roundPoint(item.latlng) : roundLine(item),
    item.bufferRadius ?? null,
    item.customRadii ?? null,
    item.b1 ?? null,
    item.b2 ?? null,
    item.outer ?? null,
    item.inner ?? null,
  ]);
}

/** What the fingerprint leaves out: two bearing lines from one camp, or one area assigned twice, are no copies. */
export function detailsOf(item: NewMapObject): string {
  const { sar, clue, rings, spacing, radius } = item;
  return JSON.stringify([
    roundLine(item) ?? null,
    assignmentFieldKeys.map((key) => String(sar?.[key] ?? '')),
    clueFieldKeys.map((key) => String(clue?.[key] ?? '')),
    rings ?? null,
    spacing ?? null,
    radius ?? null,
  ]);
}

/** The first item of the same content; its colour doesn't count. */
export function findDuplicateObject(items: readonly MapObject[], record: NewMapObject): MapObject | null {
  // Only a circle drawn since the page was opened knows its radius, which its outline tells as well.
  const contentOf = (item: NewMapObject) => objectFingerprint({ ...item, bufferRadius: null }, false);
  const wanted = contentOf(record);
  return (wanted && items.find((item) => contentOf(item) === wanted)) || null;
}

/** The same for items of the same fingerprint, and quick to compute: the others needn't be compared. */
export function roughFingerprint({ type, name, latlng, latlngs }: NewMapObject): string {
  const point: unknown = latlng ?? latlngs?.[0];
  const lat = Array.isArray(point) ? point[0] : (point as MapObject['latlng'])?.lat;
  return `${type} ${Math.round(lat * 1e6)} ${text(name)}`;
}

/** The items by rough fingerprint, at this revision of the store. */
const state = moduleState(() => ({ groups: new Map<string, MapObject[]>(), revision: -1 }));

/** Before `findTwin`: the items may have changed since the last time. */
export function updateTwins(): void {
  if (state.revision === storeRevision()) return;
  state.groups = groupBy(mapObjects(), roughFingerprint);
  state.revision = storeRevision();
}

/** The item that makes it needless to add this record. */
export function findTwin(record: NewMapObject): MapObject | null {
  const similar = state.groups.get(roughFingerprint(record));
  if (!similar) return null;
  const details = detailsOf(record);
  return findDuplicateObject(
    similar.filter((item) => detailsOf(item) === details),
    record,
  );
}

export function addTwin(item: MapObject): void {
  const key = roughFingerprint(item);
  const group = state.groups.get(key);
  if (group) group.push(item);
  else state.groups.set(key, [item]);
}

/** Nothing has changed but what `addTwin` knows: an import of many single items needn't look at all others each time. */
export function keepTwins(): void {
  state.revision = storeRevision();
}
