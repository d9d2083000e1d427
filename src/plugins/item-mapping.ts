/**
 * Map items as plugins see them: four kinds of geometry and plain names, whatever the app's own records look like. What a
 * plugin writes is checked field by field, and the first mistake is told.
 */

import { isRecord } from '../core/is-record';
import { assignmentFieldKeys, clueFieldKeys, type MapObject } from '../objects/store/map-object';

type ItemKind = 'point' | 'line' | 'area' | 'circle';
type Block = Record<string, string | number>;
type Pair = [lat: number, lon: number];

export type PluginItem = {
  id: string;
  kind: ItemKind;
  /** The app's own kind, such as `track`. */
  type: string;
  name: string;
  notes: string;
  colour: string;
  symbol?: string;
  lat?: number;
  lon?: number;
  /** Metres. */
  radius?: number;
  points?: Pair[];
  fields?: { sar?: Block; clue?: Block };
  /** Milliseconds since 1970. */
  updatedAt?: number;
};

const lineTypes = new Set(['line', 'polyline', 'track', 'route', 'path', 'bearing', 'measure', 'assignment-line']);
const areaTypes = new Set('polygon rectangle area highlight assignment assignment-area freehand-area'.split(' '));

const appTypes = new Map<unknown, string>([
  ['point', 'marker'],
  ['line', 'line'],
  ['area', 'polygon'],
  ['circle', 'circle'],
]);

export const appTypeForKind = (kind: string): string => appTypes.get(kind) ?? 'marker';

const standardColour = '#EF4444';
const standardSymbol = 'pt_dot';
const mostPoints = 100_000;

export function itemKindOf({ type, latlngs }: MapObject): ItemKind {
  if (type === 'circle') return 'circle';
  if (!Array.isArray(latlngs)) return 'point';
  if (lineTypes.has(type)) return 'line';
  return areaTypes.has(type) || latlngs.length >= 3 ? 'area' : 'line';
}

/** Takes a pair with the latitude first, and a record with `lon` or `lng`. */
export function parseItemPoint(value: unknown): Pair | null {
  const [lat, lon] = Array.isArray(value) ? value : isRecord(value) ? [value.lat, value.lon ?? value.lng] : [];
  return Number.isFinite(lat) && Number.isFinite(lon) ? [lat, lon] : null;
}

const blocks = new Map<string, readonly string[]>([
  ['sar', assignmentFieldKeys],
  ['clue', clueFieldKeys],
]);

const isFieldValue = (value: unknown): value is string | number =>
  typeof value === 'string' || typeof value === 'number';

/** Null when none of them has a value. */
export function itemFieldsOf(item: MapObject): PluginItem['fields'] | null {
  const found = [...blocks].flatMap(([name, keys]) => {
    const block: unknown = item[name as 'sar' | 'clue'];
    if (!isRecord(block)) return [];
    const entries = keys.filter((key) => isFieldValue(block[key])).map((key) => [key, block[key]]);
    return entries.length > 0 ? [[name, Object.fromEntries(entries)]] : [];
  });
  return found.length > 0 ? Object.fromEntries(found) : null;
}

export function toPluginItem(item: MapObject): PluginItem {
  const kind = itemKindOf(item);
  const { id, type, name, desc, color, pinIcon, latlng, latlngs, radius, updatedAt } = item;
  const result: PluginItem = {
    id: isFieldValue(id) ? String(id) : '',
    kind,
    type: type || appTypeForKind(kind),
    name: name ?? '',
    notes: desc ?? '',
    colour: color ?? standardColour,
  };
  if (pinIcon) result.symbol = pinIcon;
  const place = parseItemPoint(latlng);
  if (kind === 'line' || kind === 'area')
    result.points = (latlngs ?? []).map(parseItemPoint).filter((pair) => pair !== null);
  else if (place) [result.lat, result.lon] = place;
  if (kind === 'circle' && typeof radius === 'number') result.radius = radius;
  const fields = itemFieldsOf(item);
  if (fields) result.fields = fields;
  if (typeof updatedAt === 'number') result.updatedAt = updatedAt;
  return result;
}

type Fields = Readonly<Record<string, unknown>>;
type Draft = Record<string, unknown>;

const refuse = (text: string): never => {
  throw new Error(text);
};

const byteLength = (text: string): number => new TextEncoder().encode(text).length;

/** What a plugin may write as text: the field of the map item, whether the value will do, and what to say if not. */
const textRules: [from: string, to: string, isSound: (text: string) => boolean, message: string][] = [
  ['name', 'name', (text) => byteLength(text) <= 200, 'name must be text of at most 200 characters'],
  ['notes', 'desc', (text) => byteLength(text) <= 20_000, 'notes must be text of at most 20000 characters'],
  ['colour', 'color', (text) => /^#[0-9a-f]{6}$/i.test(text), 'colour must look like #RRGGBB'],
  ['symbol', 'pinIcon', (text) => text.length <= 64, 'symbol must be a symbol name'],
];

function writeTexts(draft: Draft, input: Fields): void {
  for (const [from, to, isSound, message] of textRules) {
    const value = input[from];
    if (value === undefined) continue;
    draft[to] = typeof value === 'string' && isSound(value) ? value : refuse(message);
  }
}

function readPlace(value: unknown): { lat: number; lng: number } | null {
  const [lat, lng] = parseItemPoint(value) ?? [Number.NaN, Number.NaN];
  return Math.abs(lat) <= 90 && Math.abs(lng) <= 180 ? { lat, lng } : null;
}

function writePlace(draft: Draft, { lat, lon, radius }: Fields, kind: ItemKind): void {
  if (lat !== undefined || lon !== undefined || !draft.latlng) {
    draft.latlng = readPlace([lat, lon]) ?? refuse('a point needs lat and lon in range');
  }
  delete draft.latlngs;
  if (kind === 'point') {
    delete draft.radius;
    return;
  }
  if (radius !== undefined) {
    const isSound = Number.isFinite(radius) && Number(radius) > 0;
    draft.radius = isSound ? radius : refuse('radius must be a number of metres above 0');
  }
  if (!draft.radius) refuse('a circle needs a radius in metres');
}

function readPlaces(points: unknown, kind: ItemKind): unknown[] {
  if (!Array.isArray(points)) return refuse('a line or area needs points: [[lat, lon], ...]');
  const [least, message] =
    kind === 'area' ? [3, 'an area needs at least 3 points'] : [2, 'a line needs at least 2 points'];
  const places = points.map((point) => readPlace(point) ?? refuse('every point must be [lat, lon] in range'));
  return places.length >= least && places.length <= mostPoints ? places : refuse(message);
}

function writeLine(draft: Draft, { points }: Fields, kind: ItemKind): void {
  if (points !== undefined || !draft.latlngs) draft.latlngs = readPlaces(points, kind);
  delete draft.latlng;
  delete draft.radius;
}

function changeBlock(name: string, old: unknown, changes: unknown): Block | null {
  const keys = blocks.get(name) ?? refuse(`fields.${name} is not a field block; use sar or clue`);
  if (changes === null) return null;
  if (!isRecord(changes)) return refuse(`fields.${name} must be an object`);
  const block = { ...(isRecord(old) ? old : {}) } as Block;
  for (const [key, value] of Object.entries(changes)) {
    if (!keys.includes(key)) refuse(`fields.${name}.${key} is not a known field`);
    if (value === null) delete block[key];
    else if (Number.isFinite(value) || (typeof value === 'string' && value.length <= 500)) block[key] = value as string;
    else refuse(`fields.${name}.${key} must be text of at most 500 characters, a number or null`);
  }
  return Object.keys(block).length > 0 ? block : null;
}

/** A block that is null, or has no field left, is removed. */
export function applyItemFieldBlocks(draft: Draft, fields: unknown): void {
  const changed = isRecord(fields) ? fields : refuse('fields must be an object of sar and clue blocks');
  for (const [name, changes] of Object.entries(changed)) {
    const block = changeBlock(name, draft[name], changes);
    if (block) draft[name] = block;
    else delete draft[name];
  }
}

function readKind(input: Fields, existing: MapObject | null): ItemKind {
  const standard = existing ? itemKindOf(existing) : input.points === undefined ? 'point' : 'line';
  const kind = input.kind ?? standard;
  return appTypes.has(kind) ? (kind as ItemKind) : refuse('kind must be point, line, area or circle');
}

/**
 * The map item that a plugin's new item, or its patch of an existing one, makes. Fails with the first mistake, in words
 * for the plugin's author. Another kind drops the old geometry.
 */
export function fromPluginItem(
  input: unknown,
  existing: MapObject | null,
  id: string | number,
  time: number,
): MapObject {
  if (!isRecord(input)) return refuse('an item must be an object');
  const kind = readKind(input, existing);
  const isSameKind = existing !== null && itemKindOf(existing) === kind;
  const draft: Draft = { ...existing, id };
  if (!isSameKind || !draft.type) draft.type = appTypeForKind(kind);
  writeTexts(draft, input);
  if (kind === 'point' || kind === 'circle') writePlace(draft, input, kind);
  else writeLine(draft, input, kind);
  if (input.fields !== undefined) applyItemFieldBlocks(draft, input.fields);
  draft.name ??= '';
  if (!isSameKind) {
    // An item without a look of its own has that of its type, and a patch leaves it so.
    draft.color ??= standardColour;
    if (kind === 'point') draft.pinIcon ??= standardSymbol;
  }
  draft.createdAt ??= time;
  draft.updatedAt = time;
  return draft as MapObject;
}

export type FeatureCount = { points: number; lines: number; areas: number };

type Member = Readonly<{
  type?: unknown;
  features?: unknown;
  geometry?: unknown;
  geometries?: unknown;
  coordinates?: unknown;
}>;

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const isPosition = (value: unknown): boolean =>
  Array.isArray(value) && typeof value[0] === 'number' && typeof value[1] === 'number';

/** What a GeoJSON document would show. */
export function countGeoJsonFeatures(data: unknown): FeatureCount {
  const count: FeatureCount = { points: 0, lines: 0, areas: 0 };
  function visit(value: unknown): void {
    if (!isRecord(value)) return;
    const { type, features, geometry, geometries, coordinates } = value as Member;
    if (type === 'FeatureCollection') listOf(features).forEach(visit);
    else if (type === 'Feature') visit(geometry);
    else if (type === 'GeometryCollection') listOf(geometries).forEach(visit);
    else if (type === 'Point') count.points += isPosition(coordinates) ? 1 : 0;
    else if (type === 'MultiPoint') count.points += listOf(coordinates).filter(isPosition).length;
    else if (type === 'LineString' || type === 'MultiLineString') count.lines++;
    else if (type === 'Polygon') count.areas++;
    else if (type === 'MultiPolygon') count.areas += listOf(coordinates).length;
  }
  visit(data);
  return count;
}
