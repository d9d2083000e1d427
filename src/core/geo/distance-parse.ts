/** Lengths as people type them. */
import { settings } from '../settings/settings';

const metresPerUnit = new Map([
  ...['m', 'meter', 'meters'].map((unit) => [unit, 1] as const),
  ...['km', 'kilometer', 'kilometers'].map((unit) => [unit, 1000] as const),
  ...['ft', 'feet'].map((unit) => [unit, 0.3048] as const),
  ...['mi', 'mile', 'miles'].map((unit) => [unit, 1609.344] as const),
]);

/** In metres; null when the text is no length. A bare number is in metres or feet, as the settings say. */
export function parseDistanceText(text: string, standard: number): number | null {
  const typed = text.trim().toLowerCase();
  if (!typed) return standard;
  const [, number, unit] = typed.match(/^(\d+(?:\.\d+)?)\s*([a-z]*)$/) ?? [];
  const metres =
    Number(number) * (metresPerUnit.get(unit || (settings.distUnit === 'metric' ? 'm' : 'ft')) ?? Number.NaN);
  return metres > 0 && Number.isFinite(metres) ? metres : null;
}
