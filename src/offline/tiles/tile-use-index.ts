/** When each cached tile was last used, and how many bytes it takes. */
import { tileUseStore } from '../../archives/offline-stores';
import { moduleState } from '../../core/module-state';
import { parseUrl } from '../../core/older-browsers';
import { OPAQUE_TILE_ESTIMATE } from '../../core/tile-caches';
import { wait } from '../../core/timing';

export type TileUseEntry = {
  bytes: number;
  /** In milliseconds since 1970. */
  lastUsed: number;
  /** The user asked for it to be there without a network. Using it doesn't change that. */
  isSaved?: true;
};

export type TileUse = [url: string, entry: Partial<TileUseEntry>];

const flushDelay = 2000;
const flushSize = 400;
const readPatience = 1000; // ms, for who waits: the list can be long

const state = moduleState(() => ({
  pending: new Map<string, Partial<TileUseEntry>>(),
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
}));

export const isSize = (bytes: unknown): bytes is number => Number.isFinite(bytes) && Number(bytes) > 0;

/** Notes that a tile was stored or used now. The notes are written together, a little later. */
export function recordTileUse(url: string, bytes?: number): void {
  note(url, { bytes: isSize(bytes) ? bytes : OPAQUE_TILE_ESTIMATE, lastUsed: Date.now() });
}

/** Notes that the user wants this tile to stay. */
export const recordSavedTile = (url: string): void => note(url, { lastUsed: Date.now(), isSaved: true });

/** Adds to what is known of the tile. */
function note(url: string, use: Partial<TileUseEntry>): void {
  const key = parseUrl(url)?.href ?? url; // as the service worker and the caches name it
  state.pending.set(key, { ...state.pending.get(key), ...use });
  if (state.pending.size >= flushSize) void flushTileUse();
  else state.timer ??= setTimeout(flushTileUse, flushDelay);
}

export const pendingTileUses = (): number => state.pending.size;

function takePending(): TileUse[] {
  clearTimeout(state.timer);
  state.timer = undefined;
  const entries = [...state.pending];
  state.pending.clear();
  return entries;
}

const storeUses = (uses: TileUse[]) =>
  tileUseStore.runStep((step) =>
    Promise.all(uses.map(async ([url, use]) => step.put(url, { ...(await step.get<object>(url)), ...use }))),
  );

export async function flushTileUse(): Promise<void> {
  const uses = takePending();
  if (uses.length === 0) return;
  try {
    await storeUses(uses);
  } catch {
    // One entry may have spoilt it for all. What can't be written even alone is lost: its tile is found in the cache.
    for (const use of uses) await storeUses([use]).catch(() => {});
  }
}

/** Everything noted so far, the least recently used first. */
export async function readTileUse(): Promise<TileUse[]> {
  await flushTileUse();
  const entries: TileUse[] = [];
  await tileUseStore.iterate<Partial<TileUseEntry>, void>((entry, url) => void entries.push([url, entry]));
  return entries.sort(([, a], [, b]) => (a.lastUsed || 0) - (b.lastUsed || 0));
}

/** Whether there are tiles that the user asked to keep. There may be, when that can't be read or takes too long. */
export const hasSavedTiles = (): Promise<boolean> =>
  Promise.race([
    readTileUse().then(
      (uses) => uses.some(([, { isSaved }]) => isSaved),
      () => true,
    ),
    wait(readPatience).then(() => true),
  ]);

export async function forgetTileUse(urls: string[]): Promise<void> {
  await tileUseStore.runStep((step) => Promise.all(urls.map((url) => step.remove(url))));
}

export async function clearTileUseIndex(): Promise<void> {
  takePending();
  await tileUseStore.clear().catch(() => {}); // entries without a tile only cost a deletion of nothing later
}
