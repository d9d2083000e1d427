/** The terrain engine over the saved elevation archive that serves the view best. */
import { latToTileY, lonToTileX } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import type { LatLng } from '../../core/geo/lat-lng';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { anySignal } from '../../core/older-browsers';
import { untilStopped } from '../../core/timing';
import { openSavedElevation, type SavedElevation } from './elevation-tiles';
import { decodeElevationTile, type HeightsTile } from './heights';
import { createTerrainEngine, type TerrainEngine } from './terrain-engine';

type LocalEngine = { saved: SavedElevation; engine: TerrainEngine };

const state = moduleState(() => ({
  local: null as LocalEngine | null,
  opening: null as Promise<LocalEngine | null> | null,
  /** It once took too long: others are asked in its place, as long as there is a network. */
  isStalled: false,
}));

/** Null when no elevation is saved, or it can't be read. It may not reach every point. */
export async function getLocalTerrainEngine(): Promise<TerrainEngine | null> {
  state.opening ??= openEngine().finally(() => {
    state.opening = null;
  });
  state.local = await state.opening;
  return state.local?.engine ?? null;
}

async function openEngine(): Promise<LocalEngine | null> {
  try {
    const saved = await openSavedElevation(state.local?.saved);
    if (!saved || saved === state.local?.saved) return saved && state.local;
    state.isStalled = false;
    const engine = await makeEngine(saved);
    console.info(
      `[terrain] offline elevation from "${saved.record.name}" at z${engine.zoom}, ${engine.tileSize}px tiles`,
    );
    return { saved, engine };
  } catch (error) {
    recordError(error, 'terrain-engine-open');
    return null;
  }
}

async function makeEngine(saved: SavedElevation): Promise<TerrainEngine> {
  const { minZoom, maxZoom } = saved.record;
  const readTile = makeDemTileReader(saved);
  const tileSize = await probeTileSize(saved);
  return createTerrainEngine({
    async getTile(z, x, y) {
      const tile = await readTile(z, x, y);
      return tile?.size === tileSize ? tile.data : null;
    },
    tileSize,
    minZoom,
    maxZoom,
  });
}

export const makeDemTileReader =
  ({ readTile }: Pick<SavedElevation, 'readTile'>) =>
  async (z: number, x: number, y: number): Promise<HeightsTile | null> => {
    const picture = await readTile({ z, x, y });
    return picture && decodeElevationTile(picture);
  };

/** As the tile in the middle of the archive has it. */
async function probeTileSize(saved: SavedElevation): Promise<number> {
  const { minLat, minLon, maxLat, maxLon, maxZoom } = saved.record;
  try {
    const [x, y] = [lonToTileX((minLon + maxLon) / 2, maxZoom), latToTileY((minLat + maxLat) / 2, maxZoom)];
    return (await makeDemTileReader(saved)(maxZoom, x, y))?.size ?? 512;
  } catch (error) {
    recordError(error, 'terrain-engine-probe');
    return 512;
  }
}

/** Saved elevation that keeps a profile waiting is passed over, unless nothing else can answer. */
const longestWait = (count: number): number => (isOnline() ? Math.min(8000, 1200 + 60 * count) : 60_000);

/** One entry a point; empty when nothing is saved or it takes too long. */
export async function sampleLocalElevations(
  points: readonly LatLng[],
  signal?: AbortSignal,
): Promise<(number | null)[]> {
  if (state.isStalled && isOnline()) return [];
  const engine = await getLocalTerrainEngine();
  if (!engine || signal?.aborted) return [];
  const budget = longestWait(points.length);
  const limit = AbortSignal.timeout(budget);
  const places = points.map(({ lat, lng }) => [lat, lng] as const);
  const stop = anySignal(signal, limit);
  try {
    return await untilStopped(engine.sampleMany(places, { signal: stop }), stop);
  } catch (error) {
    if (signal?.aborted) return [];
    if (limit.aborted) {
      state.isStalled = true;
      console.warn(
        `[terrain] local elevation stalled past ${budget} ms — falling back to the elevation APIs for the rest of this session`,
      );
    } else recordError(error, 'terrain-engine-sample');
    return [];
  }
}

/** Decoded tiles are large, and a hidden page is closed by the system sooner the more it holds. */
export const forgetTerrainTiles = (): void => state.local?.engine.clear();

/** For the browser's console. */
export function quarlTerrainEngine() {
  const stalled = state.isStalled;
  if (!state.local) return { engine: null, stalled };
  const { saved, engine } = state.local;
  const { zoom, tileSize, stats } = engine;
  return { archiveId: saved.record.id, zoom, tileSize, stalled, ...stats() };
}
