/** Reads waypoints, tracks and routes. */
import { describeSilences } from '../../location/tracks/recording';
import { defaultObjectColor } from '../../objects/store/item-colors';
import { readColor } from '../checked-records';
import { parseTimeMs } from './item-shapes';
import { keepPlaces, type Reading, toPlace } from './read-items';
import { childText, findElements, parseXml } from './xml';

/**
 * A missing attribute becomes NaN, which fails the range test in toPlace, so the point is counted
 * as lost and not put at 0, 0.
 */
const placeOf = (element: Element) =>
  toPlace(parseFloat(element.getAttribute('lat') ?? ''), parseFloat(element.getAttribute('lon') ?? ''));

/**
 * Climbs from the element and stops at the item, so an extensions element further out doesn't
 * count.
 */
function isInExtensions(element: Element, item: Element): boolean {
  for (let parent = element.parentElement; parent && parent !== item; parent = parent.parentElement) {
    if (parent.localName === 'extensions') return true;
  }
  return false;
}

function colorOf(item: Element): string {
  const element = findElements(item, 'color').find((color) => isInExtensions(color, item));
  const text = (element?.textContent ?? '').trim();
  // Eight digits lose their first two: '#80ff0000' becomes '#ff0000'. Six digits don't match and
  // stay as they are.
  const color = text.replace(/^#?[0-9a-f]{2}([0-9a-f]{6})$/i, '#$1'); // Android programs write the opacity first
  return readColor(color) ?? defaultObjectColor;
}

/**
 * Points without a readable time are left out, so the result can be shorter than the list of
 * points.
 */
const readTimes = (points: Element[]): number[] =>
  points.flatMap((point) => parseTimeMs(childText(point, 'time')) ?? []);

function timesOf(points: Element[]): { startedAt?: number; endedAt?: number } {
  const times = readTimes(points);
  // The smallest and largest, since points need not be in order of time. Infinity never gets out:
  // without times neither field is set, and a single time gives a start but no end.
  const [first, last] = times.reduce(([a, b], time) => [Math.min(a, time), Math.max(b, time)], [Infinity, 0]);
  return { ...(times.length > 0 && { startedAt: first }), ...(times.length > 1 && { endedAt: last }) };
}

/** Between its segments, a track has no positions. Times are told in minutes: shorter gaps would fill the notes. */
function gapNotes(track: Element): string {
  const all = findElements(track, 'trkseg').map((segment) => readTimes(findElements(segment, 'trkpt')));
  // A segment without times can't bound a gap; the gap is then measured between its neighbours.
  const segments = all.filter((times) => times.length > 0);
  // The slice shifts the index by one, so segments[index] is the segment before the one that
  // starts at `to`. A pause of 59 seconds is dropped, one of 60 is kept, and so is no negative
  // one.
  const gaps = segments.slice(1).flatMap(([to], index): [from: number, to: number][] => {
    const from = segments[index].at(-1);
    return from && to - from >= 60_000 ? [[from, to]] : [];
  });
  return describeSilences(gaps, segments[0]?.[0] ?? 0);
}

const isNamed =
  (...names: string[]) =>
  (element: Element) =>
    names.includes(element.localName);

export function readGpxText(text: string): Reading {
  const { document, isTorn } = parseXml(text);
  // Another root element only marks the reading as partial; what can be found is still read.
  const reading: Reading = { items: [], isPartial: isTorn || document.documentElement.localName !== 'gpx' };
  for (const element of findElements(document, 'wpt')) {
    const [latlng] = keepPlaces(reading, [placeOf(element)], 1) ?? [];
    if (!latlng) continue;
    reading.items.push({
      type: 'marker',
      latlng,
      name: childText(element, 'name') || 'Waypoint',
      desc: childText(element, 'desc') || childText(element, 'cmt'),
      color: colorOf(element),
      folder: childText(element, 'type'),
    });
  }
  for (const element of findElements(document, '*').filter(isNamed('trk', 'rte'))) {
    // The points of all segments are joined into one line. The breaks between them survive only as
    // the notes of gapNotes.
    const points = findElements(element, '*').filter(isNamed('trkpt', 'rtept'));
    // Places that are lost here still count for the times, which timesOf takes from all points.
    const latlngs = keepPlaces(reading, points.map(placeOf), 2);
    if (!latlngs) continue;
    reading.items.push({
      type: 'track',
      latlngs,
      name: childText(element, 'name') || 'Track',
      desc: [childText(element, 'desc'), gapNotes(element)].filter(Boolean).join('\n'),
      color: colorOf(element),
      folder: childText(element, 'type'),
      ...timesOf(points),
    });
  }
  return reading;
}
