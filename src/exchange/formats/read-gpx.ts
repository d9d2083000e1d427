/** Reads waypoints, tracks and routes. */
import { defaultObjectColor } from '../../objects/store/item-colors';
import { readColor } from '../checked-records';
import { parseTimeMs } from './item-shapes';
import { keepPlaces, type Reading, toPlace } from './read-items';
import { childText, findElements, parseXml } from './xml';

const placeOf = (element: Element) =>
  toPlace(parseFloat(element.getAttribute('lat') ?? ''), parseFloat(element.getAttribute('lon') ?? ''));

function isInExtensions(element: Element, item: Element): boolean {
  for (let parent = element.parentElement; parent && parent !== item; parent = parent.parentElement) {
    if (parent.localName === 'extensions') return true;
  }
  return false;
}

function colorOf(item: Element): string {
  const element = findElements(item, 'color').find((color) => isInExtensions(color, item));
  const color = (element?.textContent ?? '').trim().replace(/^[0-9a-f]{6}$/i, '#$&');
  return readColor(color) ?? defaultObjectColor;
}

function timesOf(points: Element[]): { startedAt?: number; endedAt?: number } {
  const times = points.flatMap((point) => parseTimeMs(childText(point, 'time')) ?? []);
  const [first, last] = times.reduce(([a, b], time) => [Math.min(a, time), Math.max(b, time)], [Infinity, 0]);
  return { ...(times.length > 0 && { startedAt: first }), ...(times.length > 1 && { endedAt: last }) };
}

const isNamed =
  (...names: string[]) =>
  (element: Element) =>
    names.includes(element.localName);

export function readGpxText(text: string): Reading {
  const { document, isTorn } = parseXml(text);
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
    const points = findElements(element, '*').filter(isNamed('trkpt', 'rtept'));
    const latlngs = keepPlaces(reading, points.map(placeOf), 2);
    if (!latlngs) continue;
    reading.items.push({
      type: 'track',
      latlngs,
      name: childText(element, 'name') || 'Track',
      desc: childText(element, 'desc'),
      color: colorOf(element),
      folder: childText(element, 'type'),
      ...timesOf(points),
    });
  }
  return reading;
}
