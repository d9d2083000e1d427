/**
 * Reads records of map items, folders and periods, which can come from a stranger's file: the known fields alone, each only if it is what
 * it should be. Nothing is shortened, since the user's own maps are read the same way.
 */
import type { LatLng } from '../core/geo/lat-lng';
import { isRecord } from '../core/is-record';
import type { FieldReader } from '../objects/store/field-readers';
import { normalizeHexColor } from '../objects/store/item-colors';
import type { MapFolder, NewMapObject, ObjectId, SearchPeriod } from '../objects/store/map-object';
import { itemFields } from '../objects/store/object-fields';
import { isPhotoDataUrl } from '../objects/store/photo';

/** Undefined for what isn't usable; null where the user has chosen to have nothing. */
type Reader = (value: unknown) => unknown;

export const asList = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

const readNumber = (value: unknown): number | undefined => {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
};
const readText = (value: unknown): string | undefined =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : undefined;
const readFlag = (value: unknown): boolean => value !== false;
const textLike =
  (pattern: RegExp): Reader =>
  (value) =>
    pattern.test(readText(value) ?? '') ? value : undefined;
const readId = textLike(/^[\w:.-]{1,64}$/) as (value: unknown) => ObjectId | undefined;
/** Other programs leave out the `#`. */
export const readColor = (value: unknown): string | undefined =>
  (typeof value === 'string' && normalizeHexColor(value.trim().replace(/^(?:[0-9a-f]{3}){1,2}$/i, '#$&'), '')) ||
  undefined;

/** A missing latitude must not become a place on the equator. */
export function readPoint(value: unknown): LatLng | undefined {
  const [lat, lng] = Array.isArray(value) ? value : isRecord(value) ? [value.lat, value.lng] : [];
  const point = { lat: readNumber(lat), lng: readNumber(lng) };
  const isPlace = point.lat !== undefined && point.lng !== undefined && Math.abs(point.lat) <= 90;
  return isPlace ? (point as LatLng) : undefined;
}

const readPoints: Reader = (value) => {
  const points = asList(value).flatMap((point) => readPoint(point) ?? []);
  return points.length > 0 ? points : undefined;
};

/** Where files have more than records of other devices: any colour, positions as pairs, and a bearing as it was typed. */
const ownReaders: Partial<Record<keyof NewMapObject, Reader>> = {
  id: readId,
  color: readColor,
  bearing: textLike(/^\s*-?[\d.]+\s*$/),
  latlng: readPoint,
  latlngs: readPoints,
  takType: readId,
  photo: (value) => (isPhotoDataUrl(value) ? value : undefined),
};

const itemReaders = itemFields
  .filter(([, { to }]) => !to || to.includes('saved'))
  .map(([field, { read }]) => [field, ownReaders[field] ?? read] as [typeof field, FieldReader]);

/** Undefined for what has no place on the map. */
export function readItem(record: unknown): NewMapObject | undefined {
  if (!isRecord(record)) return undefined;
  const fields = itemReaders.flatMap(([field, read]) => {
    if (record[field] == null) return record[field] === null ? [[field, null]] : [];
    const value = read(record[field], true);
    return value == null ? [] : [[field, value]];
  });
  const item: NewMapObject = { ...Object.fromEntries(fields), type: String(readId(record.type) ?? 'marker') };
  return item.latlng || item.latlngs ? item : undefined;
}

export const readFolders = (list: unknown): MapFolder[] =>
  asList(list).flatMap((folder) => {
    const id = isRecord(folder) && readId(folder.id);
    return id ? { id, name: readText(folder.name) ?? '', visible: readFlag(folder.visible) } : [];
  });

export const readPeriods = (list: unknown): SearchPeriod[] =>
  asList(list).flatMap((period) => {
    const id = isRecord(period) && readId(period.id);
    if (!id) return [];
    return {
      id,
      name: readText(period.name) ?? '',
      color: String(readColor(period.color) ?? '#f97316'),
      thickness: readNumber(period.thickness) ?? 3,
      opacity: readNumber(period.opacity) ?? 0.7,
      visible: readFlag(period.visible),
    };
  });
