/** Reads the points of CoT events, as ATAK puts them into its packages. */
import type { LatLng } from '../../core/geo/lat-lng';
import { type Reading, toPlace } from './read-items';
import { findElements, parseXml } from './xml';

/** Those of the app's markers. */
const usualColor = '#ef4444';

/** A signed number with alpha, red, green and blue in its bytes. */
function readArgb(value: string | null | undefined): string | undefined {
  if (!/^-?\d+$/.test(value ?? '')) return undefined;
  return `#${(Number(value) & 0xffffff).toString(16).padStart(6, '0')}`;
}

function readPlace(event: Element): LatLng | undefined {
  const isNumber = (value: string | null) => /^-?[\d.]+$/.test(value ?? '');
  for (const point of findElements(event, 'point')) {
    const [lat, lng] = [point.getAttribute('lat'), point.getAttribute('lon')];
    // Devices without a position send 0, 0.
    if (isNumber(lat) && isNumber(lng))
      return Number(lat) || Number(lng) ? toPlace(Number(lat), Number(lng)) : undefined;
  }
  return undefined;
}

/** An event without a place is no map item. */
export function readCotPoints(text: string): Reading {
  // A file can have several events, without an element around them.
  const { document, isTorn } = parseXml(`<events>${text.replace(/<\?xml[^>]*\?>/g, '')}</events>`);
  const items = findElements(document, 'event').flatMap((event) => {
    const latlng = readPlace(event);
    if (!latlng) return [];
    const attribute = (element: string, name: string) => findElements(event, element)[0]?.getAttribute(name);
    return {
      type: 'marker',
      latlng,
      name: attribute('contact', 'callsign') || event.getAttribute('type') || 'CoT point',
      desc: findElements(event, 'remarks')[0]?.textContent?.trim() ?? '',
      color: readArgb(attribute('color', 'argb')) ?? usualColor,
    };
  });
  return { items, isPartial: isTorn };
}
