/**
 * The saved maps in the device's store: a list, and for each map a record with its content, which can have megabytes of
 * photos and is read when it is used. Another page of the app can change them at any time, so nothing is kept in memory.
 */
import { translateText } from '../../core/i18n/translation';
import { isRecord } from '../../core/is-record';
import { makeRandomId } from '../../core/random-id';
import type { StoreStep } from '../../core/storage/database';
import { kvStore } from '../../core/storage/key-value-store';
import { saveMakingRoom } from '../../core/storage/make-room';
import { parseJson } from '../checked-records';
import { type AnySnapshot, isSnapshot, snapshotMap } from './snapshot';

export type SavedMapInfo = { id: string; name: string; desc: string; savedAt: number; objectCount: number };
export type SavedMap = SavedMapInfo & { data: AnySnapshot };

const listKey = 'quarlith_saved_maps';
const contentKey = (id: string): string => `quarlith_saved_map.${id}`;

/** Older lists hold the maps whole. */
type ListEntry = SavedMapInfo & { data?: AnySnapshot };

/** Maps whose entry in the list is damaged or lost are listed again: their content is removed only with it. */
async function readList(step: StoreStep): Promise<ListEntry[]> {
  const stored = await step.get(listKey);
  const list = (Array.isArray(stored) ? stored : []).filter((entry) => isRecord(entry) && entry.id) as ListEntry[];
  const known = new Set([listKey, ...list.map(({ id }) => contentKey(id))]);
  const lost = (await step.keys()).filter((key) => key.startsWith(contentKey('')) && !known.has(key));
  const found = await Promise.all(lost.map(async (key) => describeContent(key, await step.get(key))));
  return [...found.flat(), ...list];
}

function describeContent(key: string, data: unknown): ListEntry[] {
  if (!isSnapshot(data)) return [];
  const name = typeof data.mapTitle === 'string' && data.mapTitle ? data.mapTitle : translateText('Untitled Map');
  const times = data.objects.map((item) => (isRecord(item) && Number(item.updatedAt)) || 0);
  const savedAt = times.reduce((latest, time) => Math.max(latest, time), 0);
  return [{ id: key.slice(contentKey('').length), name, desc: '', savedAt, objectCount: data.objects.length }];
}

const withoutContent = ({ data: _, ...info }: ListEntry): SavedMapInfo => info;

/** Ends when the disk has the change. */
function changeList<Result>(
  change: (maps: SavedMapInfo[], step: StoreStep) => Promise<{ maps: SavedMapInfo[]; result: Result }>,
): Promise<Result> {
  return saveMakingRoom(() =>
    kvStore.runStep(async (step) => {
      const list = await readList(step);
      for (const { id, data } of list) if (data) await step.put(contentKey(id), data);
      const { maps, result } = await change(list.map(withoutContent), step);
      await step.put(listKey, maps);
      return result;
    }, 'lasting'),
  );
}

/** Oldest first. */
export const listSavedMaps = async (): Promise<SavedMapInfo[]> =>
  (await kvStore.runStep(readList, 'readonly')).map(withoutContent);

/** Null when the map has been deleted. */
export const readSavedMap = (id: string): Promise<SavedMap | null> =>
  kvStore.runStep(async (step) => {
    const entry = (await readList(step)).find((map) => map.id === id);
    const data = entry && (entry.data ?? (await step.get<AnySnapshot>(contentKey(id))));
    if (!entry) return null;
    if (!isSnapshot(data)) throw new Error(translateText('Nothing in this map could be read'));
    const { id: _, name, desc, savedAt, objectCount } = entry;
    return { id, name, desc, savedAt, objectCount, data };
  }, 'readonly');

const infoOf = (name: string, data: AnySnapshot): SavedMapInfo => ({
  id: makeRandomId(),
  name,
  desc: '',
  savedAt: Date.now(),
  objectCount: data.objects.length,
});

/** Adds a map to the end of the list. Names needn't be unique. */
export function addSavedMap(name: string, data: AnySnapshot): Promise<SavedMapInfo> {
  const info = infoOf(name, data);
  return changeList(async (maps, step) => {
    await step.put(contentKey(info.id), data);
    return { maps: [...maps, info], result: info };
  });
}

/** Another map of the same name shares no item with it. */
function isVersionOf(map: AnySnapshot, saved: unknown): boolean {
  if (saved === undefined) return true; // lost
  if (!isSnapshot(saved)) return false;
  const idsOf = ({ objects }: AnySnapshot) => objects.map((item) => isRecord(item) && String(item.id));
  const ids = new Set(idsOf(map));
  return saved.objects.length === 0 || idsOf(saved).some((id) => ids.has(id));
}

/**
 * Saves the present map in the place of its last saved version of this name; the answer is whether there was one. Other
 * maps of this name stay.
 */
export function replaceSavedMap(name: string): Promise<boolean> {
  const data = snapshotMap();
  const info = infoOf(name, data);
  return changeList(async (maps, step) => {
    let known: SavedMapInfo | undefined;
    for (const map of maps) {
      if (map.name === name && isVersionOf(data, await step.get(contentKey(map.id)))) known = map;
    }
    const next = { ...info, ...(known && { id: known.id, desc: known.desc }) };
    await step.put(contentKey(next.id), data);
    return { maps: known ? maps.map((map) => (map === known ? next : map)) : [...maps, next], result: Boolean(known) };
  });
}

export const removeSavedMap = (id: string): Promise<void> =>
  changeList(async (maps, step) => {
    await step.remove(contentKey(id));
    return { maps: maps.filter((map) => map.id !== id), result: undefined };
  });

/** Adds the map of a `.quarl` file. `fallbackName` is for one without a name. */
export async function addSavedMapFile(text: string, fallbackName: string): Promise<SavedMapInfo> {
  const file = parseJson(text);
  if (!isRecord(file) || !isSnapshot(file.data)) throw new Error(translateText('Not a valid .quarl map file'));
  const name = typeof file.name === 'string' && file.name.trim();
  return addSavedMap(name || fallbackName.replace(/\.quarl$/i, ''), file.data);
}
