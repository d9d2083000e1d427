/** Elevations that were looked up before, in metres by `latLngKey`: those of this page, and those kept on the device. */
import { attempt } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { kvStore } from '../../core/storage/key-value-store';
import { LruCache } from './lru-cache';

const storeKey = 'quarlith_elev_cache_v2';
const storedLimit = 4000;

type Elevations = Record<string, number>;

const state = moduleState(() => ({ memo: new LruCache<number>(1000) }));

export const elevationMemo = (): LruCache<number> => state.memo;

/** Empty when it can't be read: every elevation can be looked up again. */
const readStoredElevations = async (): Promise<Elevations> =>
  (await kvStore.getItem<Elevations>(storeKey).catch(() => null)) ?? {};

/** One entry a key; null where nothing was looked up. */
export async function readKnownElevations(keys: string[]): Promise<(number | null)[]> {
  const memo = elevationMemo();
  const known = keys.map((key) => memo.get(key) ?? null);
  if (!known.includes(null)) return known;
  const stored = await readStoredElevations();
  return known.map((value, index) => {
    if (value !== null) return value;
    const elevation = stored[keys[index]] ?? null;
    if (elevation !== null) memo.set(keys[index], elevation);
    return elevation;
  });
}

/** The oldest make room for new ones. */
export async function persistElevations(entries: Iterable<readonly [key: string, metres: number]>): Promise<void> {
  const added = Object.fromEntries(entries);
  if (Object.keys(added).length === 0) return;
  await attempt('elevation-cache', () =>
    kvStore.updateItem<Elevations>(storeKey, (stored) =>
      Object.fromEntries(Object.entries({ ...stored, ...added }).slice(-storedLimit)),
    ),
  );
}

export const persistElevation = (key: string, metres: number): Promise<void> => persistElevations([[key, metres]]);
