/** The response caches that the page and the service worker share, and the messages between the two. */

export const APP_CACHE_PREFIX = 'quarlith-app-';

/** Tiles of requests without CORS, and what the page itself stores. */
export const TILE_CACHE_NAME = 'quarlith-tiles-v8';

/** Tiles whose content the page may read, as the map renderer asks for them. */
export const READABLE_TILE_CACHE_NAME = 'quarlith-tiles-readable-v1';

/** Sprites, glyphs, style documents and TileJSON files of other hosts. */
export const VECTOR_CHROME_CACHE_NAME = 'quarlith-vector-chrome-v1';

export const TILE_CACHES = [TILE_CACHE_NAME, READABLE_TILE_CACHE_NAME, VECTOR_CHROME_CACHE_NAME];

/** What a download has fetched so far; the download's id follows. */
export const DOWNLOAD_CACHE_PREFIX = 'quarlith-dl-';

/**
 * Ends the address of a request that the service worker leaves to the browser: the page stores the answer itself, or no
 * old one may pass for it. Servers never see it, and caches don't tell addresses apart by it.
 */
export const BESIDE_WORKER = '#beside-worker';

/** The size assumed for a response that doesn't tell its own: 15 KiB. */
export const OPAQUE_TILE_ESTIMATE = 15_360;

export type StoredTile = { url: string; bytes: number };

export type TileStats = {
  /** Tile requests answered from a tile cache. */
  servedFromCache: number;
  /** Answered from the other tile cache than the one meant for the request. */
  crossBucketHits: number;
  fromNetwork: number;
  /** Requests that joined a fetch under way. */
  coalesced: number;
  retryAttempts: number;
  retryRecovered: number;
  retryGaveUp: number;
  /** Addresses newly remembered as having no tile. */
  emptyRemembered: number;
  emptyServed: number;
  startedAt: number;
};

export type TileStatsReport = TileStats & { emptyTracked: number; inflight: number; uptimeMs: number };

export type MessageToWorker =
  | {
      type: 'CACHE_TILES';
      bounds: { north: number; south: number; east: number; west: number };
      zoomLevels: number[];
      tileUrl: string;
    }
  | { type: 'MAP_READY' }
  | { type: 'CLEAR_TILE_CACHE' }
  /** Each running download holds one pause, which ends by itself unless a heartbeat renews it. */
  | { type: 'TILE_STORE_PAUSE'; on: boolean; heartbeat?: boolean }
  | { type: 'GET_TILE_STATS' }
  | { type: 'GET_TILE_CACHE_SIZE' };

export type MessageToPage =
  | { type: 'CACHE_TILES_DONE'; count: number; error?: string }
  | { type: 'CLEAR_DONE' }
  | { type: 'TILE_CACHE_CLEARED' }
  | { type: 'TILES_BACK' }
  | { type: 'TILE_STORE_PAUSE_ACK'; paused: boolean; depth: number }
  | { type: 'TILE_STATS'; stats: TileStatsReport }
  | { type: 'TILE_CACHE_SIZE'; bytes: number }
  | { type: 'TILE_CACHE_PUT_BATCH'; items: StoredTile[] }
  | ({ type: 'TILE_CACHE_PUT' } & StoredTile);
