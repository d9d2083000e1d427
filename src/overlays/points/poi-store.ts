/**
 * The points that were gathered or imported, one store for each style. They stay on the device and are only ever added to:
 * the first feature with an id stays.
 */
import { attempt, recordError } from '../../core/error-log';
import { geometryBounds } from '../../core/geo/geometry-bounds';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { kvStore } from '../../core/storage/key-value-store';
import { saveMakingRoom } from '../../core/storage/make-room';
import { clearUnsaved, markUnsaved } from '../../core/storage/unsaved';
import { isOverpassStyle, type OverpassStyleKey, overpassStyleKeys, type PoiFeature } from './overpass-styles';
import { listStyleRecords } from './poi-data';
import { addToGrid, createPoiGrid, type PoiGrid } from './poi-grid';

type OverpassStore = {
  /** The areas that were gathered, as texts: south, west, north and east. */
  boxes: Set<string>;
  /** By `_oid`. */
  features: Map<string, PoiFeature>;
  grid: PoiGrid<PoiFeature>;
};

const keyOf = (style: OverpassStyleKey): string => `quarlith_overpass_store_v2:${style}`;
/** What earlier versions kept all styles in. */
const legacyKey = 'quarlith_overpass_cache_v1';
const saveDelay = 5000; // ms

const overpassStores = moduleState((): Partial<Record<OverpassStyleKey, OverpassStore>> => ({}));

const state = moduleState(() => ({
  loads: new Map<OverpassStyleKey | typeof legacyKey, Promise<void>>(),
  /** The styles that have changed since they were saved. */
  unsaved: new Set<OverpassStyleKey>(),
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
}));

export function getOverpassStore(style: OverpassStyleKey): OverpassStore {
  overpassStores[style] ??= { boxes: new Set(), features: new Map(), grid: createPoiGrid() };
  return overpassStores[style];
}

// Adding. The records and features come from storage or from files, so nothing about them is certain.

/** `total` counts the sound features, `added` those among them that were new. */
function mergeFeaturesByOid(store: OverpassStore, features: unknown): { added: number; total: number } {
  const counts = { added: 0, total: 0 };
  for (const feature of Array.isArray(features) ? (features as (PoiFeature | null)[]) : []) {
    const id = feature?.properties?._oid;
    const box = id ? geometryBounds(feature.geometry) : null;
    if (!feature || !id || !box) continue;
    counts.total++;
    if (store.features.has(id)) continue;
    store.features.set(id, feature);
    addToGrid(store.grid, feature, box);
    counts.added++;
  }
  return counts;
}

export const addPoiFeatures = (style: OverpassStyleKey, features: readonly PoiFeature[]): number =>
  mergeFeaturesByOid(getOverpassStore(style), features).added;

export function mergeStoreRecord(store: OverpassStore, record: unknown): { added: number; total: number } {
  const { boxes, features } = (record ?? {}) as { boxes?: unknown; features?: unknown };
  for (const box of Array.isArray(boxes) ? boxes : []) if (typeof box === 'string') store.boxes.add(box);
  return mergeFeaturesByOid(store, features);
}

// Loading

/** One read for all who ask; after a failure the next one reads again. */
function loadOnce(key: OverpassStyleKey | typeof legacyKey, load: () => Promise<void>): Promise<void> {
  const loading = state.loads.get(key) ?? load();
  state.loads.set(key, loading);
  loading.catch(() => state.loads.delete(key));
  return loading;
}

const loadOverpassStore = (style: OverpassStyleKey): Promise<void> =>
  loadOnce(style, async () => void mergeStoreRecord(getOverpassStore(style), await kvStore.getItem(keyOf(style))));

/** Fails when the device doesn't give them. */
export async function loadOverpassStores(styles: readonly string[]): Promise<void> {
  await Promise.all(styles.filter(isOverpassStyle).map(loadOverpassStore));
  await attempt('poi-migration', () => loadOnce(legacyKey, migrateLegacyPoiCache));
}

export const loadAllOverpassStores = (): Promise<void> => loadOverpassStores(overpassStyleKeys);

async function migrateLegacyPoiCache(): Promise<void> {
  const legacy = await kvStore.getItem(legacyKey);
  if (!legacy || typeof legacy !== 'object') return;
  const records = listStyleRecords(legacy);
  const styles = [...new Set(records.map(([style]) => style))];
  await Promise.all(styles.map(loadOverpassStore));
  for (const [style, record] of records) mergeStoreRecord(getOverpassStore(style), record);
  await Promise.all(styles.map(persistOverpassStore));
  await kvStore.removeItem(legacyKey);
}

// Saving

/** Adds to what is stored, which another tab may have changed and this page may have failed to read. */
async function persistOverpassStore(style: OverpassStyleKey): Promise<void> {
  const store = getOverpassStore(style);
  await saveMakingRoom(() =>
    kvStore.runStep(async ({ get, put, remove }) => {
      mergeStoreRecord(store, await get(keyOf(style)));
      const record = { boxes: [...store.boxes], features: [...store.features.values()] };
      await (record.features.length > 0 ? put(keyOf(style), record) : remove(keyOf(style)));
    }),
  );
}

export function scheduleOverpassSave(styles: Iterable<OverpassStyleKey>): void {
  for (const style of styles) state.unsaved.add(style);
  clearTimeout(state.timer);
  state.timer = setTimeout(saveOverpassStores, saveDelay);
}

/** Saves now what is due. False when the device doesn't take it: the user then sees that, and it is tried again. */
export async function saveOverpassStores(): Promise<boolean> {
  clearTimeout(state.timer);
  const styles = [...state.unsaved];
  state.unsaved.clear();
  const save = async (style: OverpassStyleKey): Promise<void> => {
    try {
      await persistOverpassStore(style);
    } catch (error) {
      recordError(error, 'save-points');
      state.unsaved.add(style);
    }
  };
  await Promise.all(styles.map(save));
  const isSaved = !styles.some((style) => state.unsaved.has(style));
  if (isSaved) clearUnsaved('points');
  else markUnsaved('points', unsavedMessage(), saveOverpassStores);
  return isSaved;
}

export const unsavedMessage = (): string =>
  translateText('The gathered points could not be stored: the device’s storage may be full.');
