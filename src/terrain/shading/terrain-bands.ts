/** The user's own colouring of the terrain: bands of elevation, slope or aspect, each with a colour. */
import { settings, type TerrainBandSpec } from '../../core/settings/settings';

type Band = TerrainBandSpec['bands'][number];

const maxBands = 12;

const makeSpec = (variable: TerrainBandSpec['variable'], bands: [number, number, string][]): TerrainBandSpec => ({
  variable,
  bands: bands.map(([min, max, color]) => ({ min, max, color })),
});

/** Elevation in metres, the others in degrees. */
export const TERRAIN_BAND_PRESETS: Record<TerrainBandSpec['variable'], TerrainBandSpec> = {
  elevation: makeSpec('elevation', [
    [-500, 1000, '#1a9850'],
    [1000, 2000, '#91cf60'],
    [2000, 2500, '#fee08b'],
    [2500, 3000, '#fc8d59'],
    [3000, 9000, '#d73027'],
  ]),
  slope: makeSpec('slope', [
    [0, 15, '#1a9850'],
    [15, 25, '#fee08b'],
    [25, 35, '#fc8d59'],
    [35, 90, '#d73027'],
  ]),
  aspect: makeSpec('aspect', [
    [315, 360, '#4575b4'],
    [0, 45, '#4575b4'],
    [45, 135, '#91bfdb'],
    [135, 225, '#d73027'],
    [225, 315, '#fc8d59'],
  ]),
};

/** Makes a valid record of anything: what is no band is left out. */
export function normalizeTerrainBandSpec(value: unknown): TerrainBandSpec {
  const { variable, bands } = (value ?? {}) as Partial<Record<keyof TerrainBandSpec, unknown>>;
  return {
    variable: variable === 'slope' || variable === 'aspect' ? variable : 'elevation',
    bands: (Array.isArray(bands) ? bands : []).map(toBand).filter(isBand).slice(0, maxBands),
  };
}

const toBand = (value: unknown): Band => {
  const { min, max, color } = (value ?? {}) as Partial<Record<keyof Band, unknown>>;
  return { min: Number(min), max: Number(max), color: String(color) };
};

const isBand = ({ min, max, color }: Band): boolean =>
  Number.isFinite(min) && Number.isFinite(max) && max > min && /^#[\da-f]{6}$/i.test(color);

export const currentTerrainBands = (): TerrainBandSpec =>
  normalizeTerrainBandSpec(settings.terrainBands ?? TERRAIN_BAND_PRESETS.elevation);

/** Tells the tiles of different bands apart: FNV-1a of their text, in base 36. */
export function hashTerrainBandSpec(spec: unknown): string {
  const { variable, bands } = normalizeTerrainBandSpec(spec);
  const text = `${variable}:${bands.map(({ min, max, color }) => `${min}_${max}_${color.slice(1)}`).join('.')}`;
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  return (hash >>> 0).toString(36);
}
