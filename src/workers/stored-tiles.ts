/** Tells the open pages which tiles were stored: they keep account of them, and make room when it runs short. */
import { moduleState } from '../core/module-state';
import { type MessageToPage, OPAQUE_TILE_ESTIMATE, type StoredTile } from '../core/tile-caches';
import { worker } from './worker-scope';

const TILE_PUT_FLUSH_MS = 250;
const TILE_PUT_FLUSH_AT = 200;
const TILE_STORE_PAUSE_TTL_MS = 90_000;

const state = moduleState(() => ({
  puts: [] as StoredTile[],
  flushTimer: undefined as ReturnType<typeof setTimeout> | undefined,
  pauses: 0,
  /** In ms since the epoch. */
  pauseEnd: 0,
}));

export async function broadcast(message: MessageToPage): Promise<void> {
  const pages = await worker.clients.matchAll({ type: 'window', includeUncontrolled: true });
  for (const page of pages) page.postMessage(message);
}

export function estimateResponseBytes({ headers }: Response): number {
  const length = Number(headers.get('Content-Length'));
  return length > 0 && Number.isFinite(length) ? length : OPAQUE_TILE_ESTIMATE;
}

export async function flushTilePuts(): Promise<void> {
  clearTimeout(state.flushTimer);
  state.flushTimer = undefined;
  const items = state.puts;
  state.puts = [];
  if (items.length > 0) await broadcast({ type: 'TILE_CACHE_PUT_BATCH', items }).catch(() => {}); // the tiles are stored all the same
}

export function notifyTileCachePut(url: string, response: Response): void {
  state.puts.push({ url, bytes: estimateResponseBytes(response) });
  if (state.puts.length >= TILE_PUT_FLUSH_AT) void flushTilePuts();
  else state.flushTimer ??= setTimeout(flushTilePuts, TILE_PUT_FLUSH_MS);
}

/** While a download runs, the tiles it fetches go into its own cache alone. */
export function tileStorePaused(): boolean {
  if (Date.now() > state.pauseEnd) state.pauses = 0; // the page that paused is gone
  return state.pauses > 0;
}

/** A heartbeat renews a pause that still holds. Answers how many pauses there are. */
export function setTileStorePause(on: boolean, heartbeat = false): number {
  const isPaused = tileStorePaused();
  if (!on) state.pauses = Math.max(0, state.pauses - 1);
  else if (!heartbeat) state.pauses++;
  if (on && (!heartbeat || isPaused)) state.pauseEnd = Date.now() + TILE_STORE_PAUSE_TTL_MS;
  return state.pauses;
}
