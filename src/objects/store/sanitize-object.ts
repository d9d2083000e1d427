/** Makes an item of a record from outside: peers, TAK links, radios, the account and plugins. */
import type { LatLng } from '../../core/geo/lat-lng';
import { assignmentFieldKeys, clueFieldKeys, type MapObject, type ObjectId } from './map-object';

type OutsideRecord = Record<string, unknown>;

const idPattern = /^[\w:.-]{1,64}$/;
const colorPattern = /^#[0-9a-f]{3,8}$/i;
/** CoT types of things on the map, such as `a-f-G-U-C` and `b-m-p-s-m`. */
const takTypePattern = /^(?=a-[a-z]|b-m-p-)[a-z](-[A-Za-z0-9]{1,12}){1,12}$/;

const maxPoints = 100_000;
const maxRadii = 64;

const numberFields = [
  'bearing',
  'iconSize',
  'rings',
  'spacing',
  'radius',
  'fillOpacity',
  'thickness',
  'b1',
  'b2',
  'outer',
  'inner',
  'createdAt',
  'updatedAt',
  'syncedAt',
  'startedAt',
  'endedAt',
] as const;

const isRecord = (value: unknown): value is OutsideRecord => typeof value === 'object' && value !== null;
const asText = (value: unknown): string => (value == null || isRecord(value) ? '' : String(value));
const textLike = (value: unknown, pattern: RegExp): string | null =>
  pattern.test(asText(value)) ? asText(value) : null;

function finiteNumber(value: unknown): number | null {
  const number = asText(value).trim() === '' ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : null;
}

function sanitizeLatLng(point: unknown): LatLng | null {
  const { lat, lng } = isRecord(point) ? point : {};
  const place = { lat: finiteNumber(lat), lng: finiteNumber(lng) };
  if (place.lat === null || place.lng === null) return null;
  return Math.abs(place.lat) <= 90 && Math.abs(place.lng) <= 180 ? (place as LatLng) : null;
}

function sanitizeLine(points: unknown): LatLng[] | null {
  if (!Array.isArray(points)) return null;
  const line = points.slice(0, maxPoints).flatMap((point) => sanitizeLatLng(point) ?? []);
  return line.length > 0 ? line : null;
}

/** Null when none of the keys has a value. */
function sanitizeBlock(block: unknown, keys: readonly string[]): Record<string, string | number> | null {
  if (!isRecord(block)) return null;
  const known = keys.filter((key) => block[key] != null);
  const entries = known.map((key) => {
    const value = block[key];
    return [key, typeof value === 'number' ? value : asText(value).slice(0, 500)] as const;
  });
  return entries.length > 0 ? Object.fromEntries(entries) : null;
}

function sanitizeFolderId(id: unknown): ObjectId | null {
  const text = textLike(id, idPattern);
  return typeof id === 'number' && text ? id : text;
}

/** How each of these fields is made safe when the record has it. */
const optionalFields: [field: keyof MapObject, sanitize: (value: unknown) => unknown][] = [
  ['desc', (value) => asText(value).slice(0, 20_000)],
  ['sar', (value) => sanitizeBlock(value, assignmentFieldKeys)],
  ['clue', (value) => sanitizeBlock(value, clueFieldKeys)],
  ['folderId', sanitizeFolderId],
  ['pinIcon', (value) => textLike(value, idPattern)],
  ['takUid', (value) => asText(value).slice(0, 200) || null],
  ['takType', (value) => textLike(value, takTypePattern)],
  ['latlng', sanitizeLatLng],
  ['latlngs', sanitizeLine],
  ...numberFields.map((field) => [field, finiteNumber] as [keyof MapObject, typeof finiteNumber]),
  [
    'customRadii',
    (value) => (Array.isArray(value) ? value.flatMap((radius) => finiteNumber(radius) ?? []).slice(0, maxRadii) : null),
  ],
];

/** Null for a record that can't be used. Fields that the app doesn't know pass as they are. */
export function sanitizeMapObject(record: unknown): MapObject | null {
  if (!isRecord(record)) return null;
  const id = textLike(record.id, idPattern);
  if (!id) return null;
  // Copied by spreading, which leaves the prototype alone. An item can only be on the move here.
  const { _moving, ...item } = record;
  for (const [field, sanitize] of optionalFields) {
    if (item[field] !== undefined) item[field] = sanitize(item[field]);
  }
  if (!item.latlng && !item.latlngs) return null;
  return {
    ...item,
    id,
    type: textLike(record.type, idPattern) ?? 'marker',
    name: asText(record.name).slice(0, 200),
    color: textLike(record.color, colorPattern),
    visible: record.visible !== false,
  } as MapObject;
}
