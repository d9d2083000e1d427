/** What the map's tunings and caches did, live: support reads it in the console as `quarlMapDiagnostics`. */
import { moduleState } from '../../core/module-state';

/** The attempt that succeeded. */
export type AttemptStep = 'constructor' | 'styledata' | 'idle';

export const mapDiagnostics = moduleState(() => ({
  tileCoverage: { applied: false, target: null, via: null } as {
    applied: boolean;
    target: number | null;
    via: AttemptStep | 'gave-up' | null;
  },
  terrainQuality: { applied: false, target: null, was: null, rttSize: null, via: null } as {
    applied: boolean;
    target: number | null;
    was: number | null;
    /** Of the textures that the ground is drawn with, in pixels. */
    rttSize: number | null;
    via: 'default' | 'applied' | 'gave-up' | null;
  },
  /** `value` in milliseconds; how many raster sources have it, and how many can't. */
  rasterFade: { value: 0, sources: 0, missing: 0 },
  webgl: { contextLost: 0, contextRestored: 0, lastContextEventAt: 0, renderer: null as string | null },
  tileHalo: { padX: 0, padY: 0, frac: 0, minPx: 0, applied: false },
  // Written by the tile prefetch and the tile cache
  prefetch: null as unknown,
  vectorPrefetch: null as unknown,
  tiles: null as unknown,
}));
