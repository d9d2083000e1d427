/** Answers the map's requests for tiles of contour lines: saved elevation first, then what the public service has. */
import { proxy } from 'comlink';
import { addProtocol } from 'maplibre-gl';
import type { TileAddress } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import { feetPerMetre } from '../../core/geo/elevations';
import { moduleState } from '../../core/module-state';
import { type RunningWorker, runWorker } from '../../core/running-worker';
import { settings } from '../../core/settings/settings';
import { fetchElevationTile, openSavedElevation, type SavedElevation } from '../../terrain/elevation/elevation-tiles';
import { contourThresholds } from './contour-intervals';
import type { ContourWorker } from './contour-worker';

const scheme = 'quarl-contours';

/**
 * `requests` only counts up, so that a number given to one tile is not given to another while the
 * worker may still be drawing it.
 */
const state = moduleState(() => ({
  worker: null as RunningWorker<ContourWorker> | null,
  saved: null as SavedElevation | null,
  requests: 0,
}));

/** Another unit or interval has another address. */
export const contourTileUrl = (): string =>
  `${scheme}://{z}/{x}/{y}/${settings.elevUnit}/${Object.values(contourThresholds()).join('-')}`;

/**
 * Runs on the page although the worker calls it. Null from both sources reaches the worker as "no
 * ground", which becomes an empty tile.
 */
async function readElevation(tile: TileAddress): Promise<ArrayBuffer | null> {
  try {
    state.saved = await openSavedElevation(state.saved);
  } catch (error) {
    recordError(error, 'contours', 'warn'); // what was open still serves
  }
  return (await state.saved?.readTile(tile)) ?? fetchElevationTile(tile);
}

/**
 * One worker serves all tiles. When the callback clears it, the next tile starts a new one.
 */
function getWorker(): RunningWorker<ContourWorker> {
  if (state.worker) return state.worker;
  const worker = new Worker(new URL('./contour-worker.ts', import.meta.url), { type: 'module' });
  state.worker = runWorker<ContourWorker>(worker, () => {
    state.worker = null;
  });
  // A function cannot be copied into a message, hence the proxy. It is sent before the worker is
  // handed out, because `draw` throws as long as it has no reader.
  void state.worker.remote.readElevationWith(proxy(readElevation));
  return state.worker;
}

/** From the zoom of each pair on, up to that of the next. */
function levelsAt(zoom: number): number[] {
  // Whole-number keys are listed in ascending order, so the last one that fits is the nearest
  // below: automatic metres at zoom 13 take the entry of 12, [20, 100]. Below the first entry the
  // list is empty.
  const [, levels = []] = Object.entries(contourThresholds()).findLast(([from]) => Number(from) <= zoom) ?? [];
  return levels;
}

async function drawTile(tile: TileAddress, signal: AbortSignal): Promise<ArrayBuffer> {
  const { remote, answer } = getWorker();
  const request = ++state.requests;
  // The same number lets the worker find the controller of this drawing. Once the drawing is done
  // the entry is gone, and a late cancel does nothing.
  signal.addEventListener('abort', () => void remote.cancel(request));
  // The levels are in the chosen unit, so the elevations in metres are scaled to match.
  const multiplier = settings.elevUnit === 'ft' ? feetPerMetre : 1;
  const lines = await answer(remote.draw(request, tile, { levels: levelsAt(tile.z), multiplier }));
  // A tile given up while the worker was busy must end as aborted, not as an answer.
  signal.throwIfAborted();
  return lines;
}

addProtocol(scheme, async ({ url }, { signal }) => {
  const [z, x, y] = url.slice(`${scheme}://`.length).split('/').map(Number);
  return { data: await drawTile({ z, x, y }, signal) };
});
