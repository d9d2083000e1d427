/**
 * Divides the list of items into the parts that are stored. An item stays in the part that it is in: a deletion makes
 * one part shorter, and all others stay as they are.
 */
import type { LatLng } from '../../core/geo/lat-lng';
import type { MapObject } from './map-object';

type ItemRecord = Partial<MapObject>;

/** Items that follow each other and go into the part `key`. */
type Run = { key?: string; items: MapObject[] };

/** New items go into the part before them, and those at the beginning into the first. */
export function listRuns(objects: readonly MapObject[], parts: ReadonlyMap<string, readonly ItemRecord[]>): Run[] {
  const homes = new Map<unknown, string>();
  for (const [key, records] of parts) for (const { id } of records) homes.set(id, key);
  const runs: Run[] = [{ items: [] }];
  const begun = new Set<string>();
  for (const item of objects) {
    const key = homes.get(item.id);
    // What is somewhere else in the list goes into the part there.
    const isNext = key !== undefined && !begun.has(key);
    if (isNext && runs[runs.length - 1].key) runs.push({ items: [] });
    const run = runs[runs.length - 1];
    if (isNext) run.key = key;
    if (key) begun.add(key);
    run.items.push(item);
  }
  return runs;
}

const maxItems = 100;
const maxLength = 50_000; // characters

/** Where the parts end in which items with texts of these lengths are stored. */
export function findPartEnds(lengths: readonly number[]): number[] {
  const ends: number[] = [];
  let start = 0;
  let length = 0;
  for (const [index, each] of lengths.entries()) {
    const isFull = index - start === maxItems || length + each > maxLength;
    if (isFull && index > start) {
      ends.push(index);
      start = index;
      length = 0;
    }
    length += each;
  }
  return lengths.length > 0 ? [...ends, lengths.length] : [];
}

const isSamePoint = (a?: LatLng | null, b?: LatLng | null): boolean => a?.lat === b?.lat && a?.lng === b?.lng;

/** Items that are read have their places as copies. */
export function isSamePlace(field: keyof MapObject, record: ItemRecord, item: MapObject): boolean {
  if (field === 'latlng') return isSamePoint(record.latlng, item.latlng);
  const [before, points] = [record.latlngs, item.latlngs];
  if (field !== 'latlngs' || !before || before.length !== points?.length) return false;
  return before.every((point, index) => isSamePoint(point, points[index]));
}

/**
 * Whether the item is as it was when it was stored. Its lists and blocks needn't be looked through: a changed one is a
 * new one. All items are compared with each save, so this is the quickest loop.
 */
export function isSavedAs(record: ItemRecord, item: MapObject): boolean {
  for (const name in item) {
    const field = name as keyof MapObject;
    if (record[field] !== item[field] && !isSamePlace(field, record, item)) return false;
  }
  return true;
}
