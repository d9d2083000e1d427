/** Answers the map's requests for shading tiles: `quarl-slope://`, a mode, and the tile's zoom, column and row. */
import { type AddProtocolAction, addProtocol } from 'maplibre-gl';
import type { TileAddress } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import { sunPosition } from '../../core/geo/sun';
import { moduleState } from '../../core/module-state';
import { anySignal } from '../../core/older-browsers';
import { settings, type TerrainBandSpec } from '../../core/settings/settings';
import { isRedLight } from '../../map/overlays/night-shade';
import { recordFailedTile } from '../../map/renderer/failed-tiles';
import { isSeaWhereNone } from '../elevation/elevation-tiles';
import { type Shading, tileRowCenterLat } from './shade-pixels';
import { shadeTile } from './shade-tile';
import type { SlopePalette } from './shading-colors';
import { elevationOfZoom, noteTileElevation, type TileElevation } from './shading-coverage';
import { findElevation } from './shading-elevation';
import { sunTimeOfMode } from './sun-time';
import { currentTerrainBands, hashTerrainBandSpec, normalizeTerrainBandSpec } from './terrain-bands';

const maxKept = 128;

/** Without a picture where there is no elevation. */
type SlopeTile = { png: ArrayBuffer | null; elevation: TileElevation };

/** `isFinal` says that no better picture can be had later. */
type Answer = SlopeTile & { isFinal: boolean };
type Request = { stop: AbortController; newer?: Promise<Answer> };

const state = moduleState(() => ({
  /** By their address. */
  computedTileCache: new Map<string, SlopeTile>(),
  /** By their mode: a tile asked for before a change gets the colours that its address stands for. */
  bands: new Map<string, TerrainBandSpec>(),
  /** The newest for each tile of an overlay. */
  requests: new Map<string, Request>(),
}));

/** The colours are a part of it: tiles asked for before a change of the palette keep their own. */
export function slopeMode(kind: 'angle' | 'aspect'): string {
  if (kind === 'angle' && isRedLight()) return 'angle-red';
  return settings.colorblind ? `${kind}-cb` : kind;
}

const palettes: Record<string, SlopePalette> = { cb: 'colorblind', red: 'redLight' };

export function terrainBandsMode(spec: TerrainBandSpec): string {
  const mode = `bands-${hashTerrainBandSpec(spec)}`;
  state.bands.set(mode, normalizeTerrainBandSpec(spec));
  return mode;
}

function shadingForMode(mode: string, { z, x, y }: TileAddress): Shading {
  const [kind, detail] = mode.split('-');
  const sunTime = sunTimeOfMode(mode);
  if (sunTime !== null) {
    const longitude = ((x + 0.5) / 2 ** z) * 360 - 180;
    return { kind: 'sun', sun: sunPosition(sunTime, tileRowCenterLat(y, z), longitude) };
  }
  if (kind === 'bands') return { kind, bands: state.bands.get(mode) ?? currentTerrainBands() };
  if (kind === 'aspect') return { kind, palette: detail === 'cb' ? 'colorblind' : 'color' };
  return { kind: 'angle', palette: palettes[detail] ?? 'color' };
}

export async function computeSlopeTile(tile: TileAddress, mode: string, signal: AbortSignal): Promise<Answer> {
  const { computedTileCache: kept } = state;
  const key = `${mode}:${tile.z}/${tile.x}/${tile.y}`;
  const known = kept.get(key);
  if (known) return { ...known, isFinal: true };
  const shading = shadingForMode(mode, tile);
  let isFinal = true;
  let isSea = isSeaWhereNone();
  const noteFailure = () => {
    isFinal = false;
  };
  for await (const { picture, ground } of findElevation(tile, signal, noteFailure)) {
    const shaded = await shadeTile(signal, picture, ground, shading);
    if (!shaded) {
      recordError('an elevation tile is no square picture', 'slope-tiles', 'warn');
      isSea = false;
      continue;
    }
    const result: SlopeTile = { png: shaded.png, elevation: shaded.hasGaps ? 'missing' : elevationOfZoom(ground.z) };
    if (isFinal) kept.set(key, result);
    if (kept.size > maxKept) kept.delete([...kept.keys()][0]);
    return { ...result, isFinal };
  }
  return { png: null, elevation: isFinal && isSea ? 'fine' : 'missing', isFinal };
}

export const forgetSlopeTiles = (): void => state.computedTileCache.clear();

/** The overlay's key by the start of its mode. */
const overlayOfMode = (mode: string): string =>
  ({ aspect: 'slopeAspect', sun: 'sunShade', bands: 'terrainBands' })[mode.split('-')[0]] ?? 'slopeAngle';

/** The map may ask for a tile anew while it still waits for it, and keeps what comes last: it gets the newest twice. */
function requestNewest(overlay: string, tile: TileAddress, mode: string, signal: AbortSignal): Promise<Answer> {
  const key = `${overlay}/${tile.z}/${tile.x}/${tile.y}`;
  const request: Request = { stop: new AbortController() };
  const compute = async (): Promise<Answer> => {
    try {
      const answer = await computeSlopeTile(tile, mode, anySignal(signal, request.stop.signal));
      if (!request.newer) return answer;
    } catch (error) {
      if (!request.newer) throw error;
    } finally {
      if (state.requests.get(key) === request) state.requests.delete(key);
    }
    return request.newer;
  };
  const older = state.requests.get(key);
  state.requests.set(key, request);
  const answer = compute();
  if (older) {
    older.newer = answer;
    older.stop.abort();
  }
  return answer;
}

/** For a sheet of paper, which has the colours of the day and is drawn while the map may change. */
export const paperSlopes = (template: string): string =>
  template.replace('angle-red', settings.colorblind ? 'angle-cb' : 'angle').replace('quarl-slope://', '$&paper:');

/** Fails where the elevation could not be had, so that the sheet can tell of it. The sea has none. */
async function computePaperTile(tile: TileAddress, mode: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const { png, isFinal } = await computeSlopeTile(tile, mode, signal);
  if (!png && !isFinal) throw new Error('no elevation for a shading tile');
  return png ?? new ArrayBuffer(0);
}

export const answerSlopeTile: AddProtocolAction = async ({ url }, { signal }) => {
  const [, paper, mode, ...numbers] = url.match(/^quarl-slope:\/\/(paper:)?([^/]+)\/(\d+)\/(\d+)\/(\d+)$/) ?? [];
  if (!mode) throw new Error('bad slope tile url');
  const [z, x, y] = numbers.map(Number);
  const tile = { z, x, y };
  if (paper) return { data: await computePaperTile(tile, mode, signal) };
  const overlay = overlayOfMode(mode);
  const { png, elevation, isFinal } = await requestNewest(overlay, tile, mode, signal);
  if (!isFinal) recordFailedTile(`gl-ov-${overlay}`, tile);
  noteTileElevation(overlay, tile, elevation);
  return { data: png ?? new ArrayBuffer(0) };
};

addProtocol('quarl-slope', answerSlopeTile);
