/** What all writers need to know of an item: its place and outline, its times and its folder. */
import type { Position } from 'geojson';
import type { LatLng } from '../../core/geo/lat-lng';
import { buildSectorRing, makeCircleRing, rangeRingRadii } from '../../objects/ring-geometry';
import type { MapObject } from '../../objects/store/map-object';
import { findFolder } from '../../objects/store/object-store';

export type FileShape = 'point' | 'line' | 'area' | 'sector' | 'range';

const shapes = new Map<string, FileShape>([
  ['marker', 'point'],
  ['clue', 'point'],
  ['line', 'line'],
  ['track', 'line'],
  ['assignment-line', 'line'],
  ['bearing', 'line'],
  ['polygon', 'area'],
  ['highlight', 'area'],
  ['buffer', 'area'],
  ['assignment-area', 'area'],
  ['sector', 'sector'],
  ['range', 'range'],
]);

/** Undefined for kinds that files don't hold. */
export const fileShapeOf = ({ type }: MapObject): FileShape | undefined => shapes.get(type);

/** A record, or a pair of latitude and longitude. */
function toPoint(value: unknown): LatLng | undefined {
  const [lat, lng] = Array.isArray(value) ? value : [(value as LatLng)?.lat, (value as LatLng)?.lng];
  return Number.isFinite(lat) && Number.isFinite(lng) ? { lat, lng } : undefined;
}

export const objectPoint = ({ latlng }: MapObject): LatLng | undefined => toPoint(latlng);

export const itemVertices = ({ latlngs }: MapObject): LatLng[] =>
  latlngs?.flatMap((point) => toPoint(point) ?? []) ?? [];

export const toPosition = ({ lat, lng }: LatLng): Position => [lng, lat];

/** With the first position at the end too. */
export function closeRing(ring: Position[]): Position[] {
  const [first, last] = [ring[0], ring.at(-1)];
  return first && last && (first[0] !== last[0] || first[1] !== last[1]) ? [...ring, first] : ring;
}

export function sectorRingLngLat(item: MapObject): Position[] | undefined {
  const { b1, b2, outer, inner } = item;
  const centre = objectPoint(item);
  if (!centre || b1 == null || b2 == null || outer == null) return undefined;
  const ring = buildSectorRing(centre, b1, b2, outer, inner ?? 0);
  return ring.length < 3 ? undefined : closeRing(ring.map(toPosition));
}

/** Closed circles, in the order of their radii; undefined without a centre. */
export function rangeRings(item: MapObject): Position[][] | undefined {
  const centre = objectPoint(item);
  return centre && rangeRingRadii(item).map((radius) => makeCircleRing(centre.lat, centre.lng, radius));
}

export const folderName = ({ folderId }: MapObject): string => (folderId ? (findFolder(folderId)?.name ?? '') : '');

const timeWithoutZone = /^\s*(\d{4}-\d\d-\d\d)[T ]([\d:.]+)\s*$/;

/** Milliseconds since 1970, of a number or a text. Without a zone it is in UTC, as all formats have it. */
export function parseTimeMs(value: unknown): number | undefined {
  const text = typeof value === 'string' ? value.replace(timeWithoutZone, '$1T$2Z') : '';
  const time = text ? Date.parse(text) || Number(text) : value;
  return typeof time === 'number' && Number.isFinite(time) && time > 0 ? time : undefined;
}

const latestTime = 8.64e15; // of a `Date`

export function isoTimeOrNull(value: unknown): string | null {
  const time = parseTimeMs(value);
  return time && time <= latestTime ? new Date(time).toISOString() : null;
}
