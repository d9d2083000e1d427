/** The tiles that are kept: fetched ahead of need, counted and cleared; and what the page does without a network. */
import { applyConnectivityChange } from './connectivity';
import { _quarlResetWarmTileMemo, schedulePrefetch } from './prefetch';
import { onEvicted, quarlCacheBudget } from './tile-budget';

export { clearTileCache, refreshCacheSize } from './cache-settings';
export { _tileDownloadCancel } from './download-progress';
export { _quarlResetWarmTileMemo };

export function start(): void {
  Object.assign(globalThis, { quarlCacheBudget }); // for support
  onEvicted(_quarlResetWarmTileMemo);
  applyConnectivityChange(); // the network may be gone already
  schedulePrefetch(); // the first view stands, and may stay where it is
}
