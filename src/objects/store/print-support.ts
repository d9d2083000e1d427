/** What the printed sheets of assignments need to know of the map items. */

import { equatorRadius, unwrapLine } from '../../core/geo/great-circle';
import type { AssignmentPrintContext } from './item-hooks';
import { isSameId, type MapObject } from './map-object';
import { mapObjects } from './object-store';
import { periodOf } from './search-periods';

/** In degrees. */
export type PrintBounds = { south: number; west: number; north: number; east: number };

const standardPrintScales = [5000, 10_000, 12_000, 24_000, 25_000, 50_000, 62_500, 100_000, 250_000];
/** Beyond the standard ones, scales are multiples of this. */
const largeScaleStep = 50_000;
export const metresPerInch = 0.0254;

/** Of the item's line or outline; null when it has none. Over the date line the longitudes count on. */
export function objectBounds({ latlngs }: MapObject): PrintBounds | null {
  const bounds = { south: Infinity, west: Infinity, north: -Infinity, east: -Infinity };
  const corners = (latlngs ?? []).filter(({ lat, lng }) => Number.isFinite(lat) && Number.isFinite(lng));
  for (const { lat, lng } of unwrapLine(corners)) {
    bounds.south = Math.min(bounds.south, lat);
    bounds.north = Math.max(bounds.north, lat);
    bounds.west = Math.min(bounds.west, lng);
    bounds.east = Math.max(bounds.east, lng);
  }
  return bounds.south <= bounds.north ? bounds : null;
}

/** The denominator of the largest usual scale at which the bounds fit on the page with a margin around them. */
export function choosePrintScale(
  bounds: PrintBounds,
  pageWidthInches: number,
  pageHeightInches: number,
  margin = 0.15,
) {
  const radians = (degrees: number): number => (degrees * Math.PI) / 180;
  const middle = radians((bounds.south + bounds.north) / 2);
  const width = radians(bounds.east - bounds.west) * equatorRadius * Math.cos(middle);
  const height = radians(bounds.north - bounds.south) * equatorRadius;
  const needed = Math.max(
    (width * (1 + 2 * margin)) / (pageWidthInches * metresPerInch),
    (height * (1 + 2 * margin)) / (pageHeightInches * metresPerInch),
  );
  return standardPrintScales.find((scale) => scale >= needed) ?? Math.ceil(needed / largeScaleStep) * largeScaleStep;
}

/** Lines of at most this many characters; a longer word has its own line. */
export function wrapWords(text: string, length: number): string[] {
  const lines: string[] = [];
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const line = lines.at(-1);
    if (line !== undefined && line.length + 1 + word.length <= length) lines[lines.length - 1] = `${line} ${word}`;
    else lines.push(word);
  }
  return lines.length > 0 ? lines : [''];
}

export const assignmentPrintContext = (title: string): AssignmentPrintContext => ({
  title,
  periodName: (item) => periodOf(item)?.name ?? '',
  cluesFor: (item) => mapObjects().filter(({ clue }) => isSameId(clue?.assignmentId, item.id)),
});
