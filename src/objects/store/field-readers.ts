/** Make single values from outside safe: null for what isn't usable. */
import type { LatLng } from '../../core/geo/lat-lng';
import { isRecord } from '../../core/is-record';

/** `isWhole` leaves the user's own texts and lists as long as they are. */
export type FieldReader = (value: unknown, isWhole?: boolean) => unknown;

const maxPoints = 100_000;
const maxRadii = 64;

const asText = (value: unknown): string => (value === undefined || typeof value === 'object' ? '' : String(value));

export const textUpTo =
  (length: number) =>
  (value: unknown, isWhole = false): string =>
    asText(value).slice(0, isWhole ? undefined : length);

export const textLike =
  (pattern: RegExp) =>
  (value: unknown): string | null =>
    pattern.test(asText(value)) ? asText(value) : null;

export const readId = textLike(/^[\w:.-]{1,64}$/);
/** The CoT type of something on the map, such as `a-f-G-U-C` and `b-m-p-s-m`. */
export const readTakType = textLike(/^(?=a-[a-z]|b-m-p-)[a-z](-[A-Za-z0-9]{1,12}){1,12}$/);
export const readFolderId: FieldReader = (value) =>
  typeof value === 'number' && readId(value) ? value : readId(value);
export const readFlag = (value: unknown): boolean => value !== false;

export function readNumber(value: unknown): number | null {
  const number = asText(value).trim() === '' ? Number.NaN : Number(value);
  return Number.isFinite(number) ? number : null;
}

export const readRadii: FieldReader = (value, isWhole) =>
  Array.isArray(value)
    ? value.flatMap((radius) => readNumber(radius) ?? []).slice(0, isWhole ? undefined : maxRadii)
    : null;

export function readPlace(point: unknown): LatLng | null {
  const { lat, lng } = isRecord(point) ? point : {};
  const place = { lat: readNumber(lat), lng: readNumber(lng) };
  if (place.lat === null || place.lng === null) return null;
  return Math.abs(place.lat) <= 90 && Math.abs(place.lng) <= 180 ? (place as LatLng) : null;
}

export function readLine(points: unknown, isWhole = false): LatLng[] | null {
  if (!Array.isArray(points)) return null;
  const line = points.slice(0, isWhole ? undefined : maxPoints).flatMap((point) => readPlace(point) ?? []);
  return line.length > 0 ? line : null;
}

/** Null when none of the keys has a value. */
export const blockOf = (keys: readonly string[]): FieldReader => {
  const readText = textUpTo(500);
  return (block, isWhole) => {
    if (!isRecord(block)) return null;
    const known = keys.filter((key) => block[key] != null);
    const entries = known.map((key) => {
      const value = block[key];
      return [key, typeof value === 'number' ? value : readText(value, isWhole)];
    });
    return entries.length > 0 ? Object.fromEntries(entries) : null;
  };
};
