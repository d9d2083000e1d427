/** Reads the markers and drawings of CoT events, as ATAK puts them into its packages. */
import { wrapLongitude } from '../../core/geo/utm';
import { readCotColor } from '../cot/colors';
import type { CotEvent } from '../cot/cot-record';
import { toRecord } from '../cot/decode';
import { cotRecordToMapObject } from '../cot/read-drawing';
import { readCotFile } from '../cot/read-event';
import { keepPlaces, type ReadItem, type Reading, toPlace } from './read-items';

/** Those of the app's markers. */
const usualColor = '#ef4444';

/** Of these kinds, the point alone is not what was drawn. */
const hasOutline = ({ type }: CotEvent): boolean => /^(?:u-d-[cfr]|u-r-b-c-c|b-m-r)/.test(type);

/** None for an event without a place. Devices without a position send 0, 0. */
function readEvent(reading: Reading, event: CotEvent): ReadItem[] {
  const { lat, lon, type, callsign, detailParsed } = event;
  const latlng = lat || lon ? toPlace(lat, lon) : undefined;
  if (!latlng) return [];
  const color = readCotColor(detailParsed.colorArgb)?.color ?? usualColor;
  const marker = { type: 'marker', latlng, name: callsign || type || 'CoT point', desc: detailParsed.remarks, color };
  const drawing = readDrawing(reading, event);
  if (!drawing && hasOutline(event)) reading.isPartial = true;
  return [{ ...marker, ...drawing }];
}

/** What it is and looks like. Without its id and uid: with them, TAK links would change what was imported. */
function readDrawing(reading: Reading, event: CotEvent): Partial<ReadItem> | undefined {
  const record = toRecord(event);
  const drawn = record?.type === 'cot_detection' ? cotRecordToMapObject(record) : null;
  if (!drawn) return undefined;
  const { type, color, pinIcon, thickness, fillOpacity, bufferRadius } = drawn;
  if (!drawn.latlngs) return { type, color, pinIcon };
  const latlngs = keepPlaces(
    reading,
    drawn.latlngs.map(({ lat, lng }) => toPlace(lat, wrapLongitude(lng))),
    2,
  );
  return latlngs && { type, latlng: undefined, latlngs, color, thickness, fillOpacity, bufferRadius };
}

export function readCotPoints(text: string): Reading {
  const { events, isTorn } = readCotFile(text);
  const reading: Reading = { items: [], isPartial: isTorn };
  for (const event of events) reading.items.push(...readEvent(reading, event));
  return reading;
}
