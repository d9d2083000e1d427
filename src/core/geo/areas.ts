/** Areas as text, in one of seven systems of units or following the distance unit. */
import { formatNumber } from '../i18n/locale-formatting';
import { translateText } from '../i18n/translation';
import { settings } from '../settings/settings';
import { unwrapLine } from './great-circle';
import type { LatLng } from './lat-lng';
import type { AreaUnitChoice, AreaUnitSystem, DistanceUnit } from './units';

const metresPerDegree = 111_320;

/** In square metres, of an open ring as small as what people walk around. */
export function computePolygonArea(ring: readonly LatLng[]): number {
  const points = unwrapLine(ring);
  const crossSum = points.reduce((sum, a, index) => {
    const b = points[(index + 1) % points.length];
    return sum + a.lng * b.lat - b.lng * a.lat;
  }, 0);
  const meanLat = points.reduce((sum, { lat }) => sum + lat, 0) / (points.length || 1);
  return (Math.abs(crossSum) / 2) * metresPerDegree ** 2 * Math.cos((meanLat * Math.PI) / 180);
}

type AreaUnit = {
  symbol: string;
  /** Square metres. */
  size: number;
  /** The area from which the unit is used, in square metres. */
  from: number;
};

const acre = 4046.8564224;
const squareMile = 2_589_988.110336;
const squareNauticalMile = 3_429_904;
const squareYard = 0.83612736;

const squareMetres: AreaUnit = { symbol: 'm²', size: 1, from: 0 };
const squareFeet: AreaUnit = { symbol: 'ft²', size: 0.09290304, from: 0 };
const ares: AreaUnit = { symbol: 'a', size: 100, from: 100 };
const squareMiles: AreaUnit = { symbol: 'mi²', size: squareMile, from: squareMile };
const squareNauticalMiles: AreaUnit = { symbol: 'nmi²', size: squareNauticalMile, from: 0.1 * squareNauticalMile };
const squareKilometresFrom = (from: number): AreaUnit => ({ symbol: 'km²', size: 1_000_000, from });

/** The units of each system, smallest first. */
export const areaUnitSystems: Record<AreaUnitSystem, readonly AreaUnit[]> = {
  metric: [squareMetres, squareKilometresFrom(100_000)],
  'metric-are': [squareMetres, ares, squareKilometresFrom(1_000_000)],
  'metric-ha': [squareMetres, ares, { symbol: 'ha', size: 10_000, from: 10_000 }, squareKilometresFrom(10_000_000)],
  imperial: [squareFeet, { symbol: 'ac', size: acre, from: 0.1 * acre }, squareMiles],
  'imperial-yd': [
    squareFeet,
    { symbol: 'yd²', size: squareYard, from: 100 * squareYard },
    { symbol: 'ac', size: acre, from: acre },
    squareMiles,
  ],
  'nautical-m': [squareMetres, squareNauticalMiles],
  'nautical-ft': [squareFeet, squareNauticalMiles],
};

const wholeUnits = new Set(['m²', 'ft²', 'yd²']);

function decimalsFor(value: number, symbol: string): number {
  if (wholeUnits.has(symbol) || value >= 100) return 0;
  return value >= 10 ? 1 : 2;
}

const isAreaSystem = (system: string): system is AreaUnitSystem => Object.hasOwn(areaUnitSystems, system);

const knownArea = (area: number): number => (Number.isFinite(area) && area > 0 ? area : 0);

export function formatArea(area: number, system: AreaUnitChoice, distanceUnit: DistanceUnit): string {
  const known = knownArea(area);
  if (!isAreaSystem(system)) {
    return distanceUnit === 'metric' ? `${(known / 1_000_000).toFixed(3)} km²` : `${(known / acre).toFixed(1)} ac`;
  }
  const unit = areaUnitSystems[system].findLast(({ from }) => known >= from) ?? areaUnitSystems[system][0];
  const value = known / unit.size;
  const decimals = decimalsFor(value, unit.symbol);
  const digits = formatNumber(value, { minimumFractionDigits: decimals, maximumFractionDigits: decimals });
  return `${digits} ${unit.symbol}`;
}

/** In the user's units. */
export const formatAreaDisplay = (area: number): string => formatArea(area, settings.areaUnit, settings.distUnit);

/** The result line of the measuring tool; without a chosen system it shows acres and square kilometres. */
export function formatAreaResult(area: number): string {
  const known = knownArea(area);
  const text = isAreaSystem(settings.areaUnit)
    ? formatAreaDisplay(known)
    : `${(known * 0.000247105).toFixed(1)} ac  (${(known / 1_000_000).toFixed(4)} km²)`;
  return translateText('Area: {area}', { area: text });
}
