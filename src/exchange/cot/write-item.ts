/** Writes map items as CoT events, so that TAK devices draw what is on the map. */
import { unwrapLine } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { wrapLongitude } from '../../core/geo/utm';
import { areaRings, drawnColor } from '../../objects/layers/item-features';
import { rangeRingRadii } from '../../objects/ring-geometry';
import { readTakType } from '../../objects/store/field-readers';
import type { MapObject, ObjectId } from '../../objects/store/map-object';
import { pickFields } from '../../objects/store/object-fields';
import { kindOf } from '../../objects/store/object-kinds';
import { isFromTak, sanitizeUidPart } from '../../objects/store/own-tak-ids';
import { itemVertices, objectPoint } from '../formats/item-shapes';
import { toCotColor } from './colors';
import { writeEmbeddedItem } from './embedded-item';
import { enteredByHand, isoSeconds, type OutgoingEvent, personType, writeDegrees, writeEvent } from './write-event';
import { writeElement, writeText } from './xml-tree';

export type ItemSender = {
  /** The own TAK uid. */
  selfUid: string;
  callsign?: string;
};

type ItemOptions = ItemSender & {
  /** The item's record, to go along whole, or only its id. */
  quarl?: Partial<MapObject>;
  quarlRef?: ObjectId;
};

const hasEmbed = ({ quarl, quarlRef }: ItemOptions): boolean => Boolean(quarl) || quarlRef != null;

const staleSeconds = 365 * 24 * 3600;
const longestRemarks = 2000;
const mostPoints = 400;
const usualWidth = 3;
const usualFill = 0.25;
const spotMarker = 'b-m-p-s-m';

/** An item that came from TAK keeps its uid. */
export const itemUid = ({ id, takUid }: Pick<MapObject, 'id' | 'takUid'>, selfUid: string): string =>
  takUid || `${selfUid}.obj.${sanitizeUidPart(id)}`;

/** Null for what isn't sent: hidden items, and those without a place. */
export function mapObjectToCotXml(item: MapObject, options: ItemOptions, now = Date.now()): string | null {
  if (item?.id == null || item.visible === false) return null;
  const drawing = drawShape(item, options) ?? (hasRings(item) ? drawRange(item) : drawPoint(item, options));
  if (!drawing) return null;
  const { selfUid, callsign = '', quarl, quarlRef } = options;
  const author = { uid: selfUid, production_time: isoSeconds(now), type: personType, parent_callsign: callsign };
  const description = item.desc?.startsWith('data:') ? '' : (item.desc ?? '');
  const detail = [
    ...drawing.detail,
    writeElement('link', { ...author, relation: 'p-p' }),
    writeText('remarks', description.slice(0, longestRemarks)),
    quarl ? writeEmbeddedItem({ data: quarl }) : quarlRef != null ? writeEmbeddedItem({ ref: quarlRef }) : '',
    writeElement('archive', {}),
  ];
  return writeEvent({ ...drawing, uid: itemUid(item, selfUid), how: enteredByHand, staleSeconds, detail }, now);
}

type Drawing = Pick<OutgoingEvent, 'type' | 'point' | 'detail'>;

const value = (name: string, text: string): string => writeElement(name, { value: text });
const decimalText = (number: number): string => (Number.isInteger(number) ? number.toFixed(1) : String(number));
const nameOf = ({ name }: MapObject): string => writeElement('contact', { callsign: name ?? '' });

/** As the map draws it. Longitudes go on over the date line. */
function outlineOf(item: MapObject): LatLng[] {
  const { shape } = kindOf(item.type);
  if (shape !== 'circle' && shape !== 'sector') return unwrapLine(itemVertices(item));
  const [ring = []] = areaRings(item);
  return ring.slice(0, -1).map(([lng, lat]) => ({ lat, lng }));
}

function thinOut(points: LatLng[]): LatLng[] {
  if (points.length <= mostPoints) return points;
  const step = (points.length - 1) / (mostPoints - 1);
  return Array.from({ length: mostPoints }, (_, index) => points[Math.round(index * step)]);
}

const average = (values: number[]): number => values.reduce((sum, number) => sum + number, 0) / values.length;

const closedShapes: unknown[] = ['area', 'circle', 'sector'];

function drawShape(item: MapObject, options: ItemOptions): Drawing | null {
  const { shape } = kindOf(item.type);
  const points = thinOut(outlineOf(item));
  const isLine = shape === 'line';
  const isArea = closedShapes.includes(shape);
  const isOther = !objectPoint(item) || (hasEmbed(options) && shape !== 'point');
  if (points.length < 2 || !(isLine || isArea || isOther)) return null;
  // Of a kind that only devices with this app know, others see the outline.
  const closed = isArea || (hasEmbed(options) && !isLine && points.length >= 3 && item.type !== 'freedraw');
  const corners = closed ? [...points, points[0]] : points;
  const links = corners.map(({ lat, lng }) =>
    writeElement('link', { point: `${writeDegrees(lat)},${writeDegrees(wrapLongitude(lng))}` }),
  );
  const fill = Number.isFinite(item.fillOpacity) ? Number(item.fillOpacity) : usualFill;
  const width = Number(item.thickness) > 0 ? Number(item.thickness) : usualWidth;
  return {
    type: 'u-d-f',
    point: { lat: average(points.map(({ lat }) => lat)), lon: wrapLongitude(average(points.map(({ lng }) => lng))) },
    detail: [
      ...links,
      value('strokeColor', toCotColor(drawnColor(item))),
      value('strokeWeight', decimalText(width)),
      closed ? value('fillColor', toCotColor(drawnColor(item), fill)) : '',
      nameOf(item),
      value('labels_on', 'true'),
    ],
  };
}

const hasRings = (item: MapObject): boolean => kindOf(item.type).shape === 'rings' && rangeRingRadii(item).length > 0;

/** The outermost ring: TAK devices draw one. */
function drawRange(item: MapObject): Drawing | null {
  const centre = objectPoint(item);
  if (!centre) return null;
  const radius = Math.max(0, ...rangeRingRadii(item)).toFixed(1);
  if (radius === '0.0') return null;
  return {
    type: 'u-d-c-c',
    point: { lat: centre.lat, lon: centre.lng },
    detail: [
      writeElement('shape', {}, writeElement('ellipse', { major: radius, minor: radius, angle: '360' })),
      value('strokeColor', toCotColor(drawnColor(item))),
      value('strokeWeight', decimalText(usualWidth)),
      value('fillColor', toCotColor(drawnColor(item), 0)),
      nameOf(item),
      value('labels_on', 'true'),
    ],
  };
}

function drawPoint(item: MapObject, options: ItemOptions): Drawing | null {
  const point = objectPoint(item);
  const isPoint = !item.type || kindOf(item.type).shape === 'point';
  if (!point || !(isPoint || hasEmbed(options))) return null;
  const type = (item.takUid && readTakType(item.takType)) || spotMarker;
  const argb = toCotColor(drawnColor(item));
  return {
    type,
    point: { lat: point.lat, lon: point.lng },
    detail: [
      writeElement('contact', { callsign: item.name || 'QUARL marker' }),
      type.startsWith('b-m-p-') ? writeElement('color', { argb }) : '',
      type === spotMarker ? writeElement('usericon', { iconsetpath: `COT_MAPPING_SPOTMAP/${spotMarker}/${argb}` }) : '',
    ],
  };
}

/** What fits into a message to everybody. */
const longestShared = 24_576; // characters
/** A point takes at least this many characters of an embedded record. */
const leastPerPoint = 24;

/** The event as the links send it. One that goes to a single device (`isDirect`) always has the whole record. */
export function objectCotXml(item: MapObject, isDirect: boolean, sender: ItemSender, now = Date.now()): string | null {
  if (isFromTak(item.id)) return mapObjectToCotXml(item, sender, now);
  const isSurelyLong = (item.latlngs?.length ?? 0) * leastPerPoint > longestShared;
  if (isDirect || !isSurelyLong) {
    const event = mapObjectToCotXml(item, { ...sender, quarl: toRecord(item, now) }, now);
    if (isDirect || !event || event.length <= longestShared) return event;
  }
  return mapObjectToCotXml(item, { ...sender, quarlRef: item.id }, now);
}

const toRecord = (item: MapObject, syncedAt: number): Partial<MapObject> => ({
  ...pickFields(item, 'peers'),
  syncedAt,
});

/** With the id of the item, devices with this app delete it too, unless it was changed after `deletedAt`. */
export function buildCotDeleteXml(uid: string, now = Date.now(), itemId?: ObjectId, deletedAt?: number): string {
  const detail = [
    writeElement('link', { uid, relation: 'none', type: 'none' }),
    writeElement('__forcedelete', {}),
    itemId == null ? '' : writeEmbeddedItem({ del: itemId, ...(deletedAt && { time: deletedAt }) }),
  ];
  return writeEvent({ uid: `${uid}.delete`, type: 't-x-d-d', how: enteredByHand, staleSeconds: 20, detail }, now);
}
