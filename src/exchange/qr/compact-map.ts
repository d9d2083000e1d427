/**
 * A map as small as can be, to go through a few codes: coordinates as the differences of whole numbers, kinds and common
 * colours by their place in a table. Other phones read it, so the fields and the tables stay as they are.
 */
import type { LatLng } from '../../core/geo/lat-lng';
import { wrapLongitude } from '../../core/geo/utm';
import { translateText } from '../../core/i18n/translation';
import { isRecord } from '../../core/is-record';
import { makeRandomId } from '../../core/random-id';
import type { NewMapObject } from '../../objects/store/map-object';
import { asList, readFolders, readItem, readPeriods, readPoint } from '../checked-records';
import type { AnySnapshot } from '../saved-maps/snapshot';

/**
 * The place in the list is what gets sent, so inserting or reordering an entry would change the
 * meaning of codes between phones with different tables. The first entry is also what `fromIndex`
 * falls back to.
 */
const kinds = 'marker clue waypoint line polygon circle sector highlight buffer route'.split(' ');
const colors = ['#ff0000', '#3b82f6', '#22c55e', '#f59e0b', '#a855f7', '#ffffff', '#000000', '#06b6d4'];
/** The sizes of circles, range rings and sectors. */
const sizeFields = ['rings', 'spacing', 'customRadii', 'radius', 'b1', 'b2', 'outer', 'inner'] as const;

/**
 * One unit is about 1.1 metres of latitude, so a point moves by roughly half a metre at most from
 * north to south.
 */
const unitsPerDegree = 100_000;
const mostObjects = 2000;
const longestText = 2000;
const mostPeriods = 100;

type Sizes = Partial<Pick<NewMapObject, (typeof sizeFields)[number]>>;
type Chains = [latitudes: number[], longitudes: number[]];

/** The lists `y` to `g` have one entry for each item. */
export type CompactMapRecord = {
  v: 1;
  /** Title, basemap, centre, and ten times the zoom. */
  t: string;
  b: string;
  /**
   * In whole units, not degrees. It is also the start of every chain of differences, so a changed
   * centre would shift all points.
   */
  c: [latitude: number, longitude: number];
  z: number;
  /**
   * Each entry is the step from the item before, and the first is the step from the centre. Items
   * without a point of their own are entered at the centre, which keeps the lists aligned.
   */
  y: number[];
  x: number[];
  /** Kinds and colours: the place in the table, or the text. */
  k: (number | string)[];
  r: (number | string)[];
  n: string[];
  d: string[];
  /** The place of the folder in `F`, or -1. */
  f: number[];
  /** The points of a line or an area, else 0. */
  g: (Chains | 0)[];
  F: string[];
  p: Record<string, unknown>[];
  /** Sizes by the place of the item. */
  q?: Record<number, Sizes>;
};

const toUnits = (degrees: number): number => Math.round(degrees * unitsPerDegree);

/**
 * From a start of 4650000, the values 4650000, 4650010 and 4649990 become 0, 10 and −20. Small
 * numbers take fewer characters and compress better.
 */
const toDifferences = (values: number[], start: number): number[] =>
  values.map((value, index) => value - (index > 0 ? values[index - 1] : start));

/**
 * The sum stays in whole units and is divided only for the result, so rounding errors don't add up
 * along a line. An entry that is no number makes itself and every later value NaN.
 */
function fromDifferences(list: unknown, start: number): number[] {
  let sum = start;
  return asList(list).map((difference) => {
    sum += Number(difference);
    return sum / unitsPerDegree;
  });
}

/**
 * Degrees are rounded before the differences are taken, so the receiver's sums meet the rounded
 * points exactly.
 */
const toChains = (points: readonly LatLng[], [lat, lng]: CompactMapRecord['c']): Chains => [
  toDifferences(
    points.map((point) => toUnits(point.lat)),
    lat,
  ),
  toDifferences(
    // Shapes across the date line go on beyond 180 degrees in memory; drawing them puts their points together again.
    points.map((point) => toUnits(wrapLongitude(point.lng))),
    lng,
  ),
];

const asText = (value: unknown): string => (['string', 'number'].includes(typeof value) ? String(value) : '');
/**
 * Text that isn't in the table travels as it is, which the receiver can tell by its type:
 * '#ff0000' becomes 0, while '#123456' stays text.
 */
const toIndex = (table: string[], text: string): number | string => {
  const index = table.indexOf(text);
  return index < 0 ? text : index;
};

/**
 * Leaves out null and undefined but keeps 0, which is a real size, such as the inner radius of a
 * sector that starts at its centre.
 */
function sizesOf(item: NewMapObject | undefined): Sizes {
  return Object.fromEntries(sizeFields.flatMap((field) => (item?.[field] == null ? [] : [[field, item[field]]])));
}

/**
 * Records that `readItem` can't read are dropped first. Every list is then made from the same
 * `items`, so one index means the same item in all of them, including the keys of `q`.
 */
export function buildCompactMap(snapshot: AnySnapshot): CompactMapRecord {
  const items = snapshot.objects.flatMap((record) => readItem(record) ?? []);
  const folders = readFolders(snapshot.folders);
  const folderIds = folders.map(({ id }) => String(id));
  const middle = readPoint(snapshot.center) ?? { lat: 0, lng: 0 };
  const center: CompactMapRecord['c'] = [toUnits(middle.lat), toUnits(wrapLongitude(middle.lng))];
  const [y, x] = toChains(
    items.map(({ latlng }) => latlng ?? middle),
    center,
  );
  const sizes = items.flatMap((item, index) => {
    const own = sizesOf(item);
    return Object.keys(own).length > 0 ? [[index, own]] : [];
  });
  return {
    v: 1,
    t: asText(snapshot.mapTitle),
    b: asText(snapshot.baseLayer),
    c: center,
    z: Math.round((Number(snapshot.zoom) || 0) * 10),
    y,
    x,
    k: items.map(({ type }) => toIndex(kinds, type)),
    r: items.map(({ color }) => toIndex(colors, color ?? '')),
    n: items.map(({ name }) => name ?? ''),
    d: items.map(({ desc }) => desc ?? ''),
    f: items.map(({ folderId }) => folderIds.indexOf(String(folderId))),
    g: items.map(({ latlngs }) => (latlngs ? toChains(latlngs, center) : 0)),
    F: folders.map(({ name }) => name),
    p: readPeriods(snapshot.opperiods).map(({ id: _, ...period }) => period),
    ...(sizes.length > 0 && { q: Object.fromEntries(sizes) }),
  };
}

/**
 * A number outside the table and a missing value both give the first entry. An empty text is kept,
 * so an item without a colour doesn't turn red.
 */
const fromIndex = (table: string[], value: unknown): unknown =>
  typeof value === 'number' ? (table[value] ?? table[0]) : (value ?? table[0]);

/**
 * Expanding and checking both name folders by their place with this function. That is why the
 * items' `folderId` still matches after the check has given the folders their ids anew.
 */
const folderId = (index: number): string => `qf${index}`;

/** Nothing in it is checked yet. */
export function expandCompactMap(record: unknown): AnySnapshot {
  if (!isRecord(record)) throw new Error(translateText('Not a valid map payload'));
  const [lat = 0, lng = 0] = asList(record.c).map(Number);
  const toPoints = ([latitudes, longitudes]: unknown[]) => {
    const lngs = fromDifferences(longitudes, lng);
    return fromDifferences(latitudes, lat).map((value, index) => ({ lat: value, lng: lngs[index] }));
  };
  // One chain runs through all items, so it has to be summed up in full, even over those that have
  // a shape and don't use their anchor.
  const anchors = toPoints([record.y, record.x]);
  const folders = asList(record.F).map((name, index) => ({ id: folderId(index), name }));
  const [colorList, names, notes, folderList, shapes] = [record.r, record.n, record.d, record.f, record.g].map(asList);
  const sizes = isRecord(record.q) ? record.q : {};
  // The sizes are spread first, so a `type` or `name` that was slipped in among them is
  // overwritten. A folder place of −1 finds no folder and becomes null.
  return {
    objects: asList(record.k).map((kind, index) => ({
      ...(isRecord(sizes[index]) && sizes[index]),
      type: fromIndex(kinds, kind),
      name: names[index] ?? '',
      desc: notes[index] ?? '',
      color: fromIndex(colors, colorList[index]),
      folderId: folders[Number(folderList[index])]?.id ?? null,
      ...(Array.isArray(shapes[index]) ? { latlngs: toPoints(shapes[index]) } : { latlng: anchors[index] }),
    })),
    folders,
    opperiods: asList(record.p),
    mapTitle: record.t,
    baseLayer: record.b,
    center: { lat: lat / unitsPerDegree, lng: lng / unitsPerDegree },
    zoom: Number(record.z) / 10,
  };
}

function checkText(value: unknown, label: string): string {
  const text = asText(value);
  if (text.length > longestText) throw new Error(translateText('{label} is too long', { label: translateText(label) }));
  return text;
}

/**
 * A longitude of 181 is refused, not wrapped, as `buildCompactMap` wraps all longitudes before
 * sending.
 */
function checkPoint(value: unknown): LatLng {
  const point = readPoint(value);
  if (!point || Math.abs(point.lng) > 180) throw new Error(translateText('Map contains an invalid coordinate'));
  return point;
}

/**
 * Builds a new object, so fields that aren't named here don't get through. An item without a list
 * of points must have a valid `latlng`, or the whole map is refused.
 */
function checkObject(value: unknown) {
  const record = isRecord(value) ? value : {};
  return {
    type: checkText(record.type, 'Object type'),
    name: checkText(record.name, 'Object name'),
    desc: checkText(record.desc, 'Object description'),
    color: checkText(record.color, 'Object color'),
    folderId: record.folderId ?? null,
    ...(Array.isArray(record.latlngs)
      ? { latlngs: record.latlngs.map(checkPoint) }
      : { latlng: checkPoint(record.latlng) }),
    ...sizesOf(readItem(record)),
  };
}

/** The known fields alone, each in its limits. */
export function validateMapPayload(payload: unknown): AnySnapshot {
  if (!isRecord(payload) || !Array.isArray(payload.objects)) throw new Error(translateText('Not a valid map payload'));
  const { objects } = payload;
  // Comes before the objects are looked at, so an oversized list costs no further work.
  if (objects.length > mostObjects) throw new Error(`Too many objects (${objects.length})`);
  // Periods beyond the limit are cut off, whereas too many objects are refused. Each period gets a
  // fresh id here, because the compact form carries none.
  return {
    objects: objects.map(checkObject),
    folders: asList(payload.folders).map((folder, index) => ({
      id: folderId(index),
      name: checkText(isRecord(folder) ? folder.name : '', 'Folder name'),
    })),
    opperiods: asList(payload.opperiods)
      .slice(0, mostPeriods)
      .filter(isRecord)
      .map((period) => ({ ...period, id: makeRandomId() })),
    mapTitle: checkText(payload.mapTitle, 'Map title'),
    baseLayer: checkText(payload.baseLayer, 'Base layer'),
    center: checkPoint(payload.center ?? { lat: 0, lng: 0 }),
    zoom: Number.isFinite(payload.zoom) ? payload.zoom : 13,
  };
}
