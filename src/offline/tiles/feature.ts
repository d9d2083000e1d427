/** The tiles that are kept: fetched ahead of need, counted and cleared. */
import { _quarlResetWarmTileMemo, schedulePrefetch } from './prefetch';
import { onEvicted, quarlCacheBudget } from './tile-budget';

export { clearTileCache, refreshCacheSize } from './cache-settings';
export { _tileDownloadCancel } from './download-progress';
export { _quarlResetWarmTileMemo };

export function start(): void {
  Object.assign(globalThis, { quarlCacheBudget }); // for support
  onEvicted(_quarlResetWarmTileMemo);
  schedulePrefetch(); // the first view stands, and may stay where it is
}
