/** Reads the points, lines and areas of placemarks. Their styles aren't read, and neither are pictures. */
import type { LatLng } from '../../core/geo/lat-lng';
import { areaColor, defaultObjectColor } from '../../objects/store/item-colors';
import { keepPlaces, type Reading, toPlace } from './read-items';
import { childText, findElements, parseXml } from './xml';

/**
 * Counted to find out what a placemark holds. Tracks and models never become items, so either
 * makes the reading partial.
 */
const shapeNames = ['Point', 'LineString', 'Polygon', 'Track', 'Model'];
/** What the map lacks when the file has them. */
const unreadNames = ['GroundOverlay', 'PhotoOverlay', 'innerBoundaryIs'];

/** Some files have a blank beside the comma: a lone number belongs to the next one. */
const numberBeforeBlank = /(?<!\S)([^\s,]+)\s*,\s*/g;

/**
 * '8.5, 47.4 8.6,47.5' is first closed up to '8.5,47.4 8.6,47.5' and then split at blanks into two
 * places. Heights are ignored, and a part with a single number gives undefined.
 */
function parseCoordinates(text: string): (LatLng | undefined)[] {
  const parts = text.replace(numberBeforeBlank, '$1,').split(/\s+/).filter(Boolean);
  return parts.map((part) => {
    const [lng, lat] = part.split(',').map(parseFloat);
    return toPlace(lat, lng);
  });
}

/**
 * The nearest folder wins; the names of those around it are not used.
 */
function folderOf(placemark: Element): string {
  for (let parent = placemark.parentElement; parent; parent = parent.parentElement) {
    if (parent.localName === 'Folder') return childText(parent, 'name');
  }
  return '';
}

const firstText = (parent: Element, name: string): string => findElements(parent, name)[0]?.textContent?.trim() ?? '';

/**
 * Adds up to three items, one for each kind of shape, which share the name, description and
 * folder.
 */
function readPlacemark(reading: Reading, placemark: Element): void {
  const words = {
    name: firstText(placemark, 'name') || 'Placemark',
    desc: firstText(placemark, 'description'),
    folder: folderOf(placemark),
  };
  const before = reading.items.length;
  // Takes the first coordinates of such a shape. Without any, the list of points is empty and
  // keepPlaces notes no loss.
  const placesIn = (shape: string, least: number): LatLng[] | undefined => {
    const coordinates = findElements(placemark, shape).flatMap((element) => findElements(element, 'coordinates'))[0];
    return keepPlaces(reading, parseCoordinates(coordinates?.textContent ?? ''), least);
  };
  const [latlng] = placesIn('Point', 1) ?? [];
  const line = placesIn('LineString', 2);
  // Asking for the outer boundary keeps the ring of a hole from being taken for the outline.
  const outline = placesIn('outerBoundaryIs', 3);
  if (latlng) reading.items.push({ type: 'marker', latlng, color: defaultObjectColor, ...words });
  if (line) reading.items.push({ type: 'line', latlngs: line, color: areaColor, ...words });
  if (outline) reading.items.push({ type: 'polygon', latlngs: outline, color: areaColor, ...words });
  const shapes = shapeNames.flatMap((name) => findElements(placemark, name));
  // Compares with what this placemark alone has added: two points give one marker, and 2 > 1 makes
  // the reading partial.
  if (shapes.length > reading.items.length - before) reading.isPartial = true;
}

/** `links` are the addresses of the documents that it leaves the rest to. */
export function readKmlDocument(text: string): { reading: Reading; links: string[] } {
  const { document, isTorn } = parseXml(text);
  const has = (name: string) => findElements(document, name).length > 0;
  const isPartial = isTorn || document.documentElement.localName !== 'kml' || unreadNames.some(has);
  const reading: Reading = { items: [], isPartial };
  for (const placemark of findElements(document, 'Placemark')) readPlacemark(reading, placemark);
  // Addresses are given as written; readKmz resolves them against the path of the document.
  return { reading, links: findElements(document, 'NetworkLink').map((link) => firstText(link, 'href')) };
}

/**
 * For a document on its own. Its links are not followed here, so a single one makes the reading
 * partial, whereas readKmz looks for them in the archive.
 */
export function readKmlText(text: string): Reading {
  const { reading, links } = readKmlDocument(text);
  return { ...reading, isPartial: reading.isPartial || links.length > 0 };
}
