/** Terrain bands as the user reads and writes them, in the elevation unit of the settings. */
import { feetPerMetre } from '../../core/geo/elevations';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { settings, type TerrainBandSpec } from '../../core/settings/settings';
import { normalizeTerrainBandSpec } from './terrain-bands';

type Variable = TerrainBandSpec['variable'];

/** What is written, and how many of it make a metre or degree. */
export function unitOf(variable: Variable): { unit: string; factor: number } {
  if (variable !== 'elevation') return { unit: '°', factor: 1 };
  return settings.elevUnit === 'm' ? { unit: 'm', factor: 1 } : { unit: 'ft', factor: feetPerMetre };
}

export function writeBands({ variable, bands }: TerrainBandSpec): string {
  const { factor } = unitOf(variable);
  const write = (value: number) => Math.round(value * factor);
  return bands.map(({ min, max, color }) => `${write(min)}-${write(max)} ${color}`).join('; ');
}

/** What can't be read is left out. */
export function readBands(text: string, variable: Variable): TerrainBandSpec {
  const { factor } = unitOf(variable);
  const bands = text.split(/[\n;]/).flatMap((piece) => {
    const [, min, max, color] = piece.trim().match(/^(-?[\d.]+) *- *(-?[\d.]+) +(#[\da-f]{6})$/i) ?? [];
    return color ? { min: Number(min) / factor, max: Number(max) / factor, color } : [];
  });
  return normalizeTerrainBandSpec({ variable, bands });
}

export function terrainBandLabel(
  variable: TerrainBandSpec['variable'],
  { min, max }: { min: number; max: number },
): string {
  if (variable !== 'elevation') return `${Math.round(min)}° – ${Math.round(max)}°`;
  if (settings.elevUnit === 'm') return `${Math.round(min)} m – ${Math.round(max)} m`;
  const feet = (metres: number) => `${formatNumber(Math.round(metres * feetPerMetre))} ft`;
  return `${feet(min)} – ${feet(max)}`;
}
