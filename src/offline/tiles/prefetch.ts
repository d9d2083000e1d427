/** Fetches the tiles around the view ahead of need, so that moving the map finds them, also without a network. */

import { getDeviceProfile } from '../../core/device-profile';
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { parseUrl } from '../../core/older-browsers';
import { TILE_CACHE_NAME } from '../../core/tile-caches';
import { isCorsTileHost } from '../../core/tile-hosts';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import * as hooks from '../../map/map-hooks';
import { mapReady } from '../../map/map-ready';
import { currentMap, getViewBounds } from '../../map/map-view';
import { mapDiagnostics } from '../../map/renderer/map-diagnostics';
import { rasterZoomOffset } from '../../map/renderer/raster-tile-size';
import { planRasterPrefetch, planVectorPrefetch } from './prefetch-plan';
import { canFetchAhead, waitForMapIdle, workInBatches } from './quiet-work';
import { warmStyleResources } from './style-warm-up';
import { enforceBudget, onPutError, opaqueRefusalReason } from './tile-budget';
import { baseTileSource, overlayTileSources, vectorTileSources } from './tile-sources';
import { fetchTile, forgetWarmTiles, isTileCached, rememberWarmTile, saveTile } from './tile-store';
import { recordTileUse } from './tile-use-index';
import {
  clearPrefetchAnchor,
  currentZoomLevel,
  panVelocityLead,
  setPrefetchAnchor,
  viewMovedSinceAnchor,
} from './view-movement';

const fastDelay = 300; // ms
const deepDelay = 2500;
const constrainedDeepDelay = 6500;
/**
 * How long, in milliseconds, the chosen deep delay is kept.
 */
const profileAge = 5000;
/**
 * Batches 0, 8, 16 and so on first wait for the browser to be idle.
 */
const batchesPerRest = 8;

const state = moduleState(() => ({
  /** Raised by every pass: the older ones then end. */
  generation: 0,
  fastTimer: undefined as ReturnType<typeof setTimeout> | undefined,
  deepTimer: undefined as ReturnType<typeof setTimeout> | undefined,
  deepDelay: { ms: deepDelay, chosenAt: Number.NEGATIVE_INFINITY },
  /** Those whose tiles the page may not read, and so nobody has a use for. */
  opaqueHosts: new Set<string>(),
}));

// When

/** Asked on every movement of the map, so the answer is kept for a while. */
function deepPrefetchDelay(): number {
  const now = Date.now();
  // The first call always gets here, since `chosenAt` starts at minus infinity.
  if (now - state.deepDelay.chosenAt > profileAge) {
    const { constrained } = getDeviceProfile({ deep: true });
    state.deepDelay = { ms: constrained ? constrainedDeepDelay : deepDelay, chosenAt: now };
  }
  return state.deepDelay.ms;
}

/** The near surroundings once the map stands still for a moment, the wider ones when it stays there. */
export function schedulePrefetch({ fastMs = fastDelay, deepMs = deepPrefetchDelay() } = {}): void {
  // Both timers start anew with each call, so while the map keeps moving neither runs out.
  clearTimeout(state.fastTimer);
  clearTimeout(state.deepTimer);
  state.fastTimer = setTimeout(() => void prefetchViewportTiles(false), fastMs);
  state.deepTimer = setTimeout(() => {
    // Asked when the time is up and not when the timer is set, because the view may have come back
    // to where the last deep pass was.
    if (viewMovedSinceAnchor()) void prefetchViewportTiles(true);
  }, deepMs);
}

/** After tiles were deleted. */
export function _quarlResetWarmTileMemo(): void {
  // Both have to go: with the anchor left in place, the next scheduled deep pass would not start
  // while the view stays there, and the deleted tiles would not be fetched again.
  forgetWarmTiles();
  clearPrefetchAnchor();
}

// What

/** Never tells the user of a failure: the map itself asks for what is missing. */
export async function prefetchViewportTiles(isDeep: boolean): Promise<void> {
  if (!currentMap() || !canFetchAhead()) return;
  await mapReady();
  const profile = getDeviceProfile({ deep: isDeep });
  if (isDeep && !profile.deepAllowed) return;
  // Raised only after the checks above, so a deep pass that isn't allowed doesn't end a fast one
  // under way.
  const generation = ++state.generation;
  await waitForMapIdle();
  // Another pass may have begun during the wait. The latest one goes on.
  if (generation !== state.generation) return;
  const status = {
    ...{ active: true, deep: isDeep, queued: 0, cappedTo: 0, batches: 0 },
    ...{ lastRunAt: Date.now(), lastMode: isDeep ? 'deep' : 'fast' },
  };
  // The same object is filled in while the pass runs, so the diagnostics follow its progress.
  mapDiagnostics.prefetch = status;
  try {
    const isVector = /^(vector|archive):/.test(currentBaseKey());
    // Both kinds run at the same time and under the same generation. Where there is nothing of a
    // kind to do, `true` stands for complete.
    const passes = [prefetchRasterTiles(isDeep, status), isVector ? prefetchVectorTiles(isDeep) : true];
    const isComplete = (await Promise.all(passes)).every(Boolean);
    // Only a complete deep pass sets the anchor. After one that was stopped, the next timer tries
    // the same view again.
    if (!isDeep || !isComplete) return;
    setPrefetchAnchor();
    await enforceBudget();
  } catch {
    // See above.
  } finally {
    // Each pass has its own status object, so an older one that ends late doesn't mark the newer
    // as inactive.
    status.active = false;
  }
}

type PrefetchStatus = { queued: number; cappedTo: number; batches: number };

/** False when it was stopped. */
async function prefetchRasterTiles(isDeep: boolean, status: PrefetchStatus): Promise<boolean> {
  const bounds = getViewBounds();
  // A missing base source becomes an empty list, which `flat` removes.
  const sources = [baseTileSource() ?? [], overlayTileSources()].flat();
  if (!bounds || sources.length === 0) return true;
  const { rasterMaxUrls: cap, deepBufferScale: bufferScale, batch } = getDeviceProfile({ deep: isDeep });
  // The lead matters only to the narrow rings of the fast pass.
  const lead = isDeep ? { x: 0, y: 0 } : panVelocityLead();
  const view = { bounds, zoom: currentZoomLevel(), zoomOffset: rasterZoomOffset(), lead };
  const { queued, urls } = planRasterPrefetch({ ...view, isDeep, bufferScale, cap }, sources);
  return prefetchUrls(urls, { queued, batch, status }, prefetchRasterTile);
}

async function prefetchRasterTile(cache: Cache, url: string): Promise<void> {
  const host = parseUrl(url)?.hostname || 'unknown';
  const isReadable = isCorsTileHost(url);
  // Skipped tiles return normally and so don't count as failures, which could end the pass for the
  // other hosts.
  if (state.opaqueHosts.has(host) || (await isTileCached(url, isReadable))) return;
  const response = await fetchTile(url, isReadable ? 'cors' : 'no-cors');
  // Comes before the checks of the status, because an opaque response has status 0 and is never
  // `ok`, whatever the server said.
  const refusal = opaqueRefusalReason(response);
  if (refusal) return warnOpaqueTileHost(host, refusal);
  // A tile that doesn't exist is no failure. Otherwise a batch wholly outside a source's coverage
  // would end the pass as if the host were down.
  if (response.status === 404) return;
  if (!response.ok) throw new Error(`tile: status ${response.status}`);
  await cache.put(url, response);
  // Noted only once the tile is stored, so a failed `put` leaves no trace of a tile that isn't
  // there.
  rememberWarmTile(url, isReadable);
  recordTileUse(url);
}

function warnOpaqueTileHost(host: string, reason: string): void {
  // Several tiles of one batch can be refused at the same time, and only the first is reported.
  if (state.opaqueHosts.has(host)) return;
  state.opaqueHosts.add(host);
  recordError(`tile host ${host}: ${reason}`, 'opaque-tile-refused', 'warn');
  console.warn('[prefetch]', host, reason);
}

async function prefetchVectorTiles(isDeep: boolean): Promise<boolean> {
  const map = currentMap();
  const bounds = getViewBounds();
  if (!map || !bounds) return true;
  // Not awaited: the tiles don't wait for the sprites and letters, and whether the pass is
  // complete doesn't depend on them.
  void warmStyleResources(map);
  const sources = vectorTileSources(map);
  if (sources.length === 0) return true;
  const { vectorMaxUrls: cap, deepBufferScale: bufferScale, batch } = getDeviceProfile({ deep: isDeep });
  const plan = { bounds, zoom: currentZoomLevel(), isDeep, bufferScale, cap };
  const { queued, urls } = planVectorPrefetch(plan, sources);
  const status = { active: true, deep: isDeep, queued, cappedTo: 0, batches: 0, lastRunAt: Date.now() };
  mapDiagnostics.vectorPrefetch = status;
  try {
    // With a bare `return` of the promise, `finally` would set the status to inactive while the
    // tiles are still being fetched.
    return await prefetchUrls(urls, { queued, batch, status }, saveTile);
  } finally {
    status.active = false;
  }
}

async function prefetchUrls(
  urls: string[],
  { queued, batch, status }: { queued: number; batch: number; status: PrefetchStatus },
  prefetchTile: (cache: Cache, url: string) => Promise<unknown>,
): Promise<boolean> {
  // `queued` counts what the sources gave, `cappedTo` what is left without duplicates and within
  // the cap.
  Object.assign(status, { queued, cappedTo: urls.length });
  // Read before the first `await`, so it is still the number of the pass that called. Any later
  // pass, fast or deep, makes the two differ.
  const { generation } = state;
  const cache = await caches.open(TILE_CACHE_NAME);
  const mayGoOn = (): boolean => {
    if (generation !== state.generation || !canFetchAhead()) return false;
    status.batches++;
    return true;
  };
  const { isComplete } = await workInBatches(urls, { size: batch, restEvery: batchesPerRest, mayGoOn }, (url) =>
    prefetchTile(cache, url).catch((error) => {
      onPutError(error);
      // Thrown again so that `workInBatches` counts the failure. It ends the pass when a whole
      // batch fails.
      throw error;
    }),
  );
  return isComplete;
}

hooks.schedulePrefetch.connect(schedulePrefetch);
hooks.prefetchViewportTiles.connect(prefetchViewportTiles);
