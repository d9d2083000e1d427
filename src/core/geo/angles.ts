/** Angles as text in the user's unit, and bearings against true, grid or magnetic north. */
import { translateOnRead } from '../i18n/translation';
import { settings } from '../settings/settings';
import { declinationForReference } from './declination';
import { normalizeDegrees } from './great-circle';
import type { LatLng } from './lat-lng';
import type { AngleUnit, NorthReference } from './units';
import { centralMeridian, getUtmZone, wrapLongitude } from './utm';

type AngleScale = {
  fullTurn: number;
  /** Written after the number. */
  symbol: string;
  /** Shown from minus to plus half a turn. */
  signed?: boolean;
  /** Whole numbers are padded with zeros to this width. */
  width?: number;
};

/** Every unit but "quadrant", which isn't a scale. */
export const angleUnits: Record<Exclude<AngleUnit, 'quadrant'>, AngleScale> = {
  deg: { fullTurn: 360, symbol: '°' },
  deg180: { fullTurn: 360, symbol: '°', signed: true },
  grad: { fullTurn: 400, symbol: ' gon' },
  grad200: { fullTurn: 400, symbol: ' gon', signed: true },
  'mil-exact': { fullTurn: 2000 * Math.PI, symbol: ' mil', width: 4 },
  'mil-nato': { fullTurn: 6400, symbol: ' mil', width: 4 },
  'mil-swedish': { fullTurn: 6300, symbol: ' mil', width: 4 },
  'mil-warsaw': { fullTurn: 6000, symbol: ' mil', width: 4 },
};

export const northReferenceShortLabels = translateOnRead({
  true: 'True',
  grid: 'Grid',
  magnetic: 'Magnetic',
} satisfies Record<NorthReference, string>);

export function formatAngle(angle: number, unit: AngleUnit = 'deg', decimals = 0): string {
  if (!Number.isFinite(angle)) return '–';
  const turned = normalizeDegrees(angle);
  if (unit === 'quadrant') return formatQuadrant(turned, decimals);
  const { fullTurn, symbol, signed, width } = Object.hasOwn(angleUnits, unit) ? angleUnits[unit] : angleUnits.deg;
  const places = width ? 0 : decimals;
  const value = (turned / 360) * fullTurn;
  // Rounded first: 359.6° is 0°, and 180.2° is 180°, not -180°.
  let rounded = Number((signed && value > fullTurn / 2 ? value - fullTurn : value).toFixed(places));
  if (signed && rounded === -fullTurn / 2) rounded = fullTurn / 2;
  if (!signed && rounded >= Number(fullTurn.toFixed(places))) rounded = 0;
  return rounded.toFixed(places).padStart(width ?? 0, '0') + symbol;
}

const compassPoints = 'N NNE NE ENE E ESE SE SSE S SSW SW WSW W WNW NW NNW'.split(' ');

/** The nearest of the 16 compass points, such as "NNE". */
export const cardinal16 = (bearing: number): string =>
  compassPoints[Math.round(normalizeDegrees(bearing) / 22.5) % compassPoints.length];

/** Such as "S 30° W": degrees from north or south towards east or west. */
function formatQuadrant(angle: number, decimals: number): string {
  const pole = angle <= 90 || angle >= 270 ? 'N' : 'S';
  const side = angle < 180 ? 'E' : 'W';
  const fromPole = Math.min(angle, Math.abs(180 - angle), 360 - angle).toFixed(decimals);
  if (Number(fromPole) === 0) return pole;
  return Number(fromPole) === 90 ? side : `${pole} ${fromPole}° ${side}`;
}

/** The angle in degrees from true north to the north of the UTM grid, or of the polar grids beyond it. */
export function gridConvergence(lat: number, lng: number): number {
  if (!Number.isFinite(lat) || !Number.isFinite(lng)) return 0;
  const wrapped = wrapLongitude(lng);
  if (lat > 84) return wrapped;
  if (lat < -80) return -wrapped;
  const radians = Math.PI / 180;
  const fromMeridian = (wrapped - centralMeridian(getUtmZone(lat, wrapped))) * radians;
  return Math.atan(Math.tan(fromMeridian) * Math.sin(lat * radians)) / radians;
}

/** A true bearing, counted from the given north. */
export function toNorthReference(
  bearing: number,
  reference: NorthReference,
  lat: number,
  lng: number,
  declination: number,
): number {
  if (!Number.isFinite(bearing)) return Number.NaN;
  if (reference === 'grid') return normalizeDegrees(bearing - gridConvergence(lat, lng));
  if (reference === 'magnetic') return normalizeDegrees(bearing - (Number.isFinite(declination) ? declination : 0));
  return normalizeDegrees(bearing);
}

export type BearingOptions = {
  unit?: AngleUnit;
  ref?: NorthReference;
  lat?: number;
  lng?: number;
  declination?: number;
  decimals?: number;
};

/** A true bearing as text with the letter of its reference, such as "88°M". */
export function formatBearing(bearing: number, options: BearingOptions = {}): string {
  const { unit = 'deg', ref = 'true', lat = Number.NaN, lng = Number.NaN, declination = 0, decimals = 0 } = options;
  const text = formatAngle(toNorthReference(bearing, ref, lat, lng, declination), unit, decimals);
  if (text === '–') return text;
  const letter = ref === 'grid' ? 'G' : ref === 'magnetic' ? 'M' : 'T';
  return text.endsWith('°') ? text + letter : `${text} ${letter}`;
}

/** A true bearing at a point, in the user's unit and reference. */
export function formatBearingAt(bearing: number, point?: LatLng | null, decimals = 0): string {
  const { bearingUnit: unit, northRef: ref } = settings;
  const declination = declinationForReference(ref, point);
  return formatBearing(bearing, { unit, ref, lat: point?.lat, lng: point?.lng, declination, decimals });
}

/** A true bearing in the user's unit and a given reference, without the reference's letter. */
export function formatBearingInReference(
  bearing: number,
  point: LatLng | null | undefined,
  reference: NorthReference,
  decimals = 0,
): string {
  const declination = declinationForReference(reference, point);
  const { lat, lng } = point ?? { lat: Number.NaN, lng: Number.NaN };
  return formatAngle(toNorthReference(bearing, reference, lat, lng, declination), settings.bearingUnit, decimals);
}

/** The user's reference first. */
export function northReferencesInOrder(): NorthReference[] {
  const order: NorthReference[] = ['true', 'magnetic', 'grid'];
  return [settings.northRef, ...order.filter((reference) => reference !== settings.northRef)];
}
