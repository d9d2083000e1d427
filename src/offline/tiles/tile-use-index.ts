/** When each cached tile was last used, and how many bytes it takes. */
import { tileUseStore } from '../../archives/offline-stores';
import { moduleState } from '../../core/module-state';
import { OPAQUE_TILE_ESTIMATE } from '../../core/tile-caches';

export type TileUseEntry = {
  bytes: number;
  /** In milliseconds since 1970. */
  lastUsed: number;
};

const flushDelay = 2000;
const flushSize = 400;

const state = moduleState(() => ({
  pending: new Map<string, TileUseEntry>(),
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
}));

export const isSize = (bytes: unknown): bytes is number => Number.isFinite(bytes) && Number(bytes) > 0;

/** Notes that a tile was stored or used now. The notes are written together, a little later. */
export function recordTileUse(url: string, bytes?: number): void {
  state.pending.set(url, { bytes: isSize(bytes) ? bytes : OPAQUE_TILE_ESTIMATE, lastUsed: Date.now() });
  if (state.pending.size >= flushSize) void flushTileUse();
  else state.timer ??= setTimeout(flushTileUse, flushDelay);
}

export const pendingTileUses = (): number => state.pending.size;

function takePending(): [url: string, entry: TileUseEntry][] {
  clearTimeout(state.timer);
  state.timer = undefined;
  const entries = [...state.pending];
  state.pending.clear();
  return entries;
}

export async function flushTileUse(): Promise<void> {
  const entries = takePending();
  if (entries.length === 0) return;
  try {
    await tileUseStore.runStep((step) => Promise.all(entries.map(([url, entry]) => step.put(url, entry))));
  } catch {
    // One entry may have spoilt it for all. What can't be written even alone is lost: its tile is found in the cache.
    for (const [url, entry] of entries) await tileUseStore.setItem(url, entry).catch(() => {});
  }
}

/** Everything noted so far, the least recently used first. */
export async function readTileUse(): Promise<[url: string, entry: Partial<TileUseEntry>][]> {
  await flushTileUse();
  const entries: [string, Partial<TileUseEntry>][] = [];
  await tileUseStore.iterate<Partial<TileUseEntry>, void>((entry, url) => void entries.push([url, entry]));
  return entries.sort(([, a], [, b]) => (a.lastUsed || 0) - (b.lastUsed || 0));
}

export async function forgetTileUse(urls: string[]): Promise<void> {
  await tileUseStore.runStep((step) => Promise.all(urls.map((url) => step.remove(url))));
}

export async function clearTileUseIndex(): Promise<void> {
  takePending();
  await tileUseStore.clear().catch(() => {}); // entries without a tile only cost a deletion of nothing later
}
