/**
 * Remembers what was drawn of each item, since drawing thousands of them anew takes longer than the renderer needs for
 * the one that has changed. Records are changed in place, so what the drawing depends on is compared value by value.
 */
import type { LatLng } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import type { MapObject } from '../store/map-object';
import { type DrawnItem, drawItem, type ItemDrawing } from './item-features';

type Memory = { fields: Record<string, unknown>; numbers: Float64Array; drawing: ItemDrawing | null };

const state = moduleState(() => ({ memories: new WeakMap<MapObject, Memory>() }));

export function drawItemOnce(item: MapObject): ItemDrawing | null {
  const known = state.memories.get(item);
  if (known && isUnchanged(item, known)) return known.drawing;
  const drawing = drawItem(item);
  state.memories.set(item, { fields: { ...item }, numbers: Float64Array.from(listNumbers(item)), drawing });
  return drawing;
}

const placeNumbers = ({ lat, lng }: LatLng): number[] => [lat, lng];

/** What the item's lists and records hold. */
const listNumbers = ({ latlng, customRadii, latlngs }: DrawnItem): number[] => [
  ...(latlng ? placeNumbers(latlng) : []),
  ...(customRadii ?? []),
  ...(latlngs ?? []).flatMap(placeNumbers),
];

/**
 * Runs for every item at every redraw, and so makes no lists. Going through the fields that are there takes a quarter of
 * the time that a list of their names would.
 */
function isUnchanged(item: MapObject, { fields, numbers }: Memory): boolean {
  const current: Record<string, unknown> = item;
  for (const field in current) if (current[field] !== fields[field]) return false;
  for (const field in fields) if (!(field in current)) return false;
  let at = 0;
  if (item.latlng && (item.latlng.lat !== numbers[at++] || item.latlng.lng !== numbers[at++])) return false;
  for (const radius of item.customRadii ?? []) if (radius !== numbers[at++]) return false;
  for (const { lat, lng } of item.latlngs ?? []) if (lat !== numbers[at++] || lng !== numbers[at++]) return false;
  return at === numbers.length;
}
