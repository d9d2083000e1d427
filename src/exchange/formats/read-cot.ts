/** Reads the points of CoT events, as ATAK puts them into its packages. */
import { readCotColor } from '../cot/colors';
import type { CotEvent } from '../cot/cot-record';
import { readCotFile } from '../cot/read-event';
import { type ReadItem, type Reading, toPlace } from './read-items';

/** Those of the app's markers. */
const usualColor = '#ef4444';

/** None for an event without a place. Devices without a position send 0, 0. */
function readMarker({ lat, lon, type, callsign, detailParsed: { remarks, colorArgb } }: CotEvent): ReadItem[] {
  const latlng = lat || lon ? toPlace(lat, lon) : undefined;
  const color = readCotColor(colorArgb)?.color ?? usualColor;
  return latlng ? [{ type: 'marker', latlng, name: callsign || type || 'CoT point', desc: remarks, color }] : [];
}

export function readCotPoints(text: string): Reading {
  const { events, isTorn } = readCotFile(text);
  return { items: events.flatMap(readMarker), isPartial: isTorn };
}
