/** Positions as text, in the user's coordinate format or a given one. */
import { settings } from '../settings/settings';
import type { LatLng } from './lat-lng';
import { mgrsColumnLetters, mgrsRowLetters } from './mgrs-letters';
import type { CoordFormat } from './units';
import { latLngToUtm } from './utm';

export const formatCoordinate = (point: LatLng): string => formatCoordinateAs(point, settings.coordFormat);

/** The point is a record, or a pair of latitude and longitude. */
export function formatCoordinateAs(point: LatLng | readonly [number, number], format: CoordFormat): string {
  const [lat, lng] = 'lat' in point ? [point.lat, point.lng] : point;
  if (!Number.isFinite(lat) || !Number.isFinite(lng)) return '–';
  switch (format) {
    case 'dd':
      return `${formatDecimal(lat)}°, ${formatDecimal(lng)}°`;
    case 'dms':
      return formatDms(lat, lng);
    case 'ddm':
      return formatDdm(lat, lng);
    case 'utm':
      return formatUtm(lat, lng);
    case 'mgrs':
      return formatMgrs(lat, lng);
    default:
      return `${formatDecimal(lat)}, ${formatDecimal(lng)}`;
  }
}

/** Rounded before it is written, so that a tiny negative value isn't "-0.00000". */
const formatDecimal = (value: number): string => Number(value.toFixed(5)).toFixed(5);

const withHemispheres = (lat: number, lng: number, formatValue: (value: number) => string): string =>
  `${formatValue(Math.abs(lat))} ${lat >= 0 ? 'N' : 'S'} ${formatValue(Math.abs(lng))} ${lng >= 0 ? 'E' : 'W'}`;

/** Such as 45°30'0.0" N 122°30'0.0" W. Counted in whole tenths of a second, so that rounding carries into the minutes and degrees. */
export function formatDms(lat: number, lng: number): string {
  return withHemispheres(lat, lng, (value) => {
    const tenths = Math.round(value * 36_000);
    const seconds = (tenths % 600) / 10;
    return `${Math.floor(tenths / 36_000)}°${Math.floor(tenths / 600) % 60}'${seconds.toFixed(1)}"`;
  });
}

/** Such as 45° 30.000' N 122° 30.000' W. */
export function formatDdm(lat: number, lng: number): string {
  return withHemispheres(lat, lng, (value) => {
    const thousandths = Math.round(value * 60_000);
    return `${Math.floor(thousandths / 60_000)}° ${((thousandths % 60_000) / 1000).toFixed(3)}'`;
  });
}

export function formatUtm(lat: number, lng: number): string {
  const { zone, band, easting, northing } = latLngToUtm(lat, lng);
  return `${zone}${band} ${easting}E ${northing}N`;
}

/** To the metre. A position outside the lettered squares is written as UTM. */
export function formatMgrs(lat: number, lng: number): string {
  const { zone, band, easting, northing } = latLngToUtm(lat, lng);
  const column = mgrsColumnLetters(zone)[Math.floor(easting / 100_000) - 1];
  const row = mgrsRowLetters(zone)[Math.floor(northing / 100_000) % 20];
  if (!column || !row) return formatUtm(lat, lng);
  const withinSquare = (metres: number): string => String(metres % 100_000).padStart(5, '0');
  return `${zone}${band}${column}${row} ${withinSquare(easting)} ${withinSquare(northing)}`;
}
