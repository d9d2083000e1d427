/** What became of the tile requests since this instance of the worker started. */
import { moduleState } from '../core/module-state';
import type { TileStats } from '../core/tile-caches';

export const tileStats = moduleState(
  (): TileStats => ({
    servedFromCache: 0,
    crossBucketHits: 0,
    fromNetwork: 0,
    coalesced: 0,
    retryAttempts: 0,
    retryRecovered: 0,
    retryGaveUp: 0,
    emptyRemembered: 0,
    emptyServed: 0,
    startedAt: Date.now(),
  }),
);
