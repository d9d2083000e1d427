/** Makes map items of what was drawn on TAK devices. */
import { buildCircleRing } from '../../objects/ring-geometry';
import { readId, readTakType } from '../../objects/store/field-readers';
import type { MapObject } from '../../objects/store/map-object';
import { readCotColor } from './colors';
import { type CotDetection, type CotPoint, isDetectorHit } from './cot-record';

/** The id of the item that a TAK object becomes: with its uid, or with a number made of one that is no id. */
export function takItemId(uid: string): string {
  const id = `tak:${uid}`;
  if (readId(id)) return id;
  let hash = 2_166_136_261; // FNV-1a
  for (let index = 0; index < uid.length; index++) hash = Math.imul(hash ^ uid.charCodeAt(index), 16_777_619);
  return `tak:h${(hash >>> 0).toString(36)}`;
}

/** Whether it belongs to the map, and is neither a live device nor the hit of a detector. */
export function isCotDrawingRecord(record: CotDetection): boolean {
  const { cot_type: type = '', how = '', shape, endpoint, takv_platform } = record;
  if (endpoint || takv_platform || isDetectorHit(record)) return false;
  if (/^(?:u-d-|u-r-b-c-c|b-m-r|b-m-p)/.test(type)) return true;
  return type.startsWith('a-') && how.startsWith('h-') && (shape?.points.length ?? 0) <= 1;
}

const usualColor = '#f97316';
const affiliationColors = new Map([
  ['f', '#00b7ff'],
  ['h', '#ff3b30'],
  ['n', '#00c85a'],
  ['u', '#ffd400'],
]);

const mostPoints = 100_000;
const circleCorners = 48;

const toLatLng = ({ lat, lon }: CotPoint) => ({ lat, lng: lon });

const isSamePlace = (a: CotPoint, b: CotPoint): boolean =>
  Math.abs(a.lat - b.lat) <= 1e-9 && Math.abs(a.lon - b.lon) <= 1e-9;

/** Null for what is no drawing, and for a drawing without a usable shape. */
export function cotRecordToMapObject(record: CotDetection, now = Date.now()): MapObject | null {
  if (!isCotDrawingRecord(record)) return null;
  const { uid, callsign = '', remarks = '', cot_type: type = '', shape } = record;
  const times = { createdAt: now, updatedAt: now, syncedAt: now };
  const own = readCotColor(shape?.stroke) ?? readCotColor(record.color);
  const item = {
    id: takItemId(uid),
    takUid: uid,
    name: callsign.slice(0, 200),
    desc: remarks,
    visible: true,
    ...times,
  };
  const color = own?.color ?? usualColor;
  const drawn = readCircle(record) ?? readLine(record);
  if (drawn) return { ...item, color, ...drawn };
  if (/^(?:u-d-|u-r-b-c-c|b-m-r)/.test(type)) return null;
  const isPlain = !own || own.color === '#ffffff';
  const affiliation = isPlain ? affiliationColors.get(/^a-(.)/.exec(type)?.[1] ?? '') : undefined;
  return {
    ...item,
    type: 'marker',
    pinIcon: 'pt_dot',
    latlng: toLatLng(record),
    color: affiliation ?? color,
    ...(readTakType(type) && { takType: type }),
  };
}

type Shape = Pick<MapObject, 'type' | 'latlngs' | 'bufferRadius' | 'fillOpacity' | 'thickness'>;

function readCircle({ shape, cot_type: type = '', lat, lon }: CotDetection): Shape | null {
  if (!shape?.radius || !/^(?:u-d-c|u-r-b-c-c)/.test(type)) return null;
  const latlngs = buildCircleRing(toLatLng({ lat, lon }), shape.radius, circleCorners);
  return { type: 'buffer', bufferRadius: shape.radius, latlngs };
}

function readLine({ shape, cot_type: type = '' }: CotDetection): Shape | null {
  const points = shape?.points.slice(0, mostPoints) ?? [];
  if (!shape || points.length < 2) return null;
  const isRing = points.length > 3 && isSamePlace(points[0], points[points.length - 1]);
  const fill = readCotColor(shape.fill);
  const isArea = isRing || /^u-d-[rp]/.test(type) || (type === 'u-d-f' && Boolean(fill?.alpha));
  return {
    type: isArea ? 'polygon' : 'line',
    latlngs: (isRing ? points.slice(0, -1) : points).map(toLatLng),
    ...(isArea && fill && { fillOpacity: Number(fill.alpha.toFixed(2)) }),
    ...(shape.weight && { thickness: shape.weight }),
  };
}
