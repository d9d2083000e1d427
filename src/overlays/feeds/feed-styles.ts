/** How the features of public hazard and boundary data are coloured. The legend names some of the classes. */
import type { Feature } from 'geojson';
import { readNumber } from '../../core/service-requests';
import { avalancheLevels, huntUnitStatuses } from '../../map/overlays/feed-colors';
import type { FeatureStyle } from '../service-features';

export type Properties = NonNullable<Feature['properties']>;

const outlined = (color: string): FeatureStyle => ({ fillColor: color, stroke: color });

export const wildfireStyle = (): FeatureStyle => ({ fillColor: '#f97316', stroke: '#ef4444' });

export function fireDetectionStyle({ hours_old }: Properties): FeatureStyle {
  const age = readNumber(hours_old);
  const fillColor = age <= 6 ? '#dc2626' : age <= 24 ? '#f97316' : '#facc15';
  return { fillColor, stroke: '#450a0a', radius: 4 };
}

const magnitudeColors: [atLeast: number, color: string][] = [
  [6, '#b91c1c'],
  [5, '#ef4444'],
  [4, '#f97316'],
  [2.5, '#eab308'],
  [Number.NEGATIVE_INFINITY, '#84cc16'],
];

export function earthquakeStyle({ mag }: Properties): FeatureStyle {
  const magnitude = readNumber(mag);
  const [, fillColor] = magnitudeColors.find(([atLeast]) => magnitude >= atLeast) ?? [0, '#94a3b8'];
  return { fillColor, stroke: '#ffffff', radius: Math.min(22, Math.max(4, magnitude * 3 || 0)) };
}

export const dangerLevel = ({ danger_level }: Properties): number => readNumber(danger_level) || 0;

export function avalancheStyle(zone: Properties): FeatureStyle {
  const level = dangerLevel(zone);
  const style = outlined(avalancheLevels[level - 1]?.[1] ?? '#64748b');
  // The highest danger is black, which a dark map would hide.
  return level === avalancheLevels.length ? { ...style, stroke: '#ffffff' } : style;
}

const landColors = new Map([
  ['federal', '#b45309'],
  ['state', '#0f766e'],
  ['trust', '#7c3aed'],
  ['hawaiian', '#15803d'],
]);

export const reservationStyle = ({ kind }: Properties): FeatureStyle => outlined(landColors.get(kind) ?? '#b45309');

const [[, open], [, special], [, closed]] = huntUnitStatuses;
const huntColors = new Map([
  ['Yes', open],
  ['Special Regulations Apply', special],
]);

export const huntUnitStyle = ({ Huntable }: Properties): FeatureStyle => outlined(huntColors.get(Huntable) ?? closed);
