/** Answers the map's requests for shading tiles: `quarl-slope://`, a mode, and the tile's zoom, column and row. */
import { type AddProtocolAction, addProtocol } from 'maplibre-gl';
import type { TileAddress } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import { sunPosition } from '../../core/geo/sun';
import { moduleState } from '../../core/module-state';
import { settings, type TerrainBandSpec } from '../../core/settings/settings';
import { recordFailedTile } from '../../map/renderer/failed-tiles';
import { type Shading, tileRowCenterLat } from './shade-pixels';
import { shadeTile } from './shade-tile';
import { findElevation } from './shading-elevation';
import { currentTerrainBands, hashTerrainBandSpec, normalizeTerrainBandSpec } from './terrain-bands';

const maxKept = 128;

const state = moduleState(() => ({
  /** PNG pictures by their address. */
  computedTileCache: new Map<string, ArrayBuffer>(),
  /** By their mode: a tile asked for before a change gets the colours that its address stands for. */
  bands: new Map<string, TerrainBandSpec>(),
}));

/** The colours are a part of it: tiles asked for before a change of the palette keep their own. */
export const slopeMode = (kind: 'angle' | 'aspect'): string => (settings.colorblind ? `${kind}-cb` : kind);

/** `time` in milliseconds since 1970. */
export const sunShadeMode = (time: number): string => `sun-${Math.round(time / 60_000)}`;

export function terrainBandsMode(spec: TerrainBandSpec): string {
  const mode = `bands-${hashTerrainBandSpec(spec)}`;
  state.bands.set(mode, normalizeTerrainBandSpec(spec));
  return mode;
}

function shadingForMode(mode: string, { z, x, y }: TileAddress): Shading {
  const [kind, detail] = mode.split('-');
  if (kind === 'sun') {
    const longitude = ((x + 0.5) / 2 ** z) * 360 - 180;
    return { kind, sun: sunPosition(Number(detail) * 60_000, tileRowCenterLat(y, z), longitude) };
  }
  if (kind === 'bands') return { kind, bands: state.bands.get(mode) ?? currentTerrainBands() };
  return { kind: kind === 'aspect' ? 'aspect' : 'angle', isColorblind: detail === 'cb' };
}

/** The picture of a tile, and whether a better one may be had later. Null without elevation. */
export async function computeSlopeTile(
  tile: TileAddress,
  mode: string,
  signal: AbortSignal,
): Promise<{ png: ArrayBuffer | null; isFinal: boolean }> {
  const { computedTileCache: kept } = state;
  const key = `${mode}:${tile.z}/${tile.x}/${tile.y}`;
  const known = kept.get(key);
  if (known) return { png: known, isFinal: true };
  const shading = shadingForMode(mode, tile);
  let isFinal = true;
  const noteFailure = () => {
    isFinal = false;
  };
  for await (const { picture, ground } of findElevation(tile, signal, noteFailure)) {
    const png = await shadeTile(signal, picture, ground, shading);
    if (!png) {
      recordError('an elevation tile is no square picture', 'slope-tiles', 'warn');
      continue;
    }
    if (isFinal) kept.set(key, png);
    if (kept.size > maxKept) kept.delete([...kept.keys()][0]);
    return { png, isFinal };
  }
  return { png: null, isFinal };
}

export const forgetSlopeTiles = (): void => state.computedTileCache.clear();

/** The overlay's key by the start of its mode. */
const overlayOfMode = (mode: string): string =>
  ({ aspect: 'slopeAspect', sun: 'sunShade', bands: 'terrainBands' })[mode.split('-')[0]] ?? 'slopeAngle';

const answerSlopeTile: AddProtocolAction = async ({ url }, { signal }) => {
  const [, mode, ...numbers] = url.match(/^quarl-slope:\/\/([^/]+)\/(\d+)\/(\d+)\/(\d+)$/) ?? [];
  if (!mode) throw new Error('bad slope tile url');
  const [z, x, y] = numbers.map(Number);
  const { png, isFinal } = await computeSlopeTile({ z, x, y }, mode, signal);
  if (!isFinal) recordFailedTile(`gl-ov-${overlayOfMode(mode)}`, { z, x, y });
  return { data: png ?? new ArrayBuffer(0) };
};

addProtocol('quarl-slope', answerSlopeTile);
