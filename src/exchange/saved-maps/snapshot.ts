/** The whole map at one moment: its items, folders and search periods, its title and its view. */
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { isRecord } from '../../core/is-record';
import { settings } from '../../core/settings/settings';
import { saveSettings } from '../../core/settings/settings-storage';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { currentMap } from '../../map/map-view';
import { closeEditDialog, editingObject } from '../../objects/editor/edit-dialog';
import { commitChange } from '../../objects/store/local-changes';
import type { MapFolder, MapObject, NewMapObject, SearchPeriod } from '../../objects/store/map-object';
import { pickFields } from '../../objects/store/object-fields';
import {
  addSavedItem,
  findObject,
  mapObjects,
  objectFolders,
  opPeriods,
  replaceFolders,
  replaceObjects,
  replacePeriods,
} from '../../objects/store/object-store';
import { missingOwnFields } from '../../objects/store/own-fields';
import { loadMapItems } from '../../objects/store/persistence';
import { forgetUndo } from '../../ui/undo-banner';
import { readFolders, readItem, readPeriods, readPoint } from '../checked-records';

export type MapSnapshot = {
  objects: Partial<MapObject>[];
  folders: MapFolder[];
  opperiods: SearchPeriod[];
  mapTitle: string;
  baseLayer: string;
  center: LatLng | null;
  zoom: number | null;
};

/** What comes from a file can lack all but the items. */
export type AnySnapshot = { objects: unknown[] } & Partial<Record<keyof MapSnapshot, unknown>>;

/** Shares no record with the map. Photos are megabytes long, and as texts they needn't be copied. */
function copyItem(item: MapObject): Partial<MapObject> {
  const { photo, ...fields } = pickFields(item, 'saved');
  return { ...structuredClone(fields), ...(photo && { photo }) };
}

export function snapshotMap(): MapSnapshot {
  const map = currentMap();
  const center = map?.getCenter();
  return {
    objects: mapObjects().map(copyItem),
    folders: structuredClone([...objectFolders()]),
    opperiods: structuredClone([...opPeriods()]),
    mapTitle: settings.mapTitle,
    baseLayer: currentBaseKey(),
    center: center ? { lat: center.lat, lng: center.lng } : null,
    zoom: map?.getZoom() ?? null,
  };
}

const hasTitle = (title: unknown): title is string =>
  typeof title === 'string' && !['', 'Untitled Map', translateText('Untitled Map')].includes(title.trim());

/** A map that nobody gave a title has the name under which it was saved. */
export const titleOf = ({ mapTitle }: AnySnapshot, savedName: string): string =>
  hasTitle(mapTitle) ? mapTitle : savedName;

export const isSnapshot = (value: unknown): value is AnySnapshot => isRecord(value) && Array.isArray(value.objects);

/**
 * Puts the snapshot in the place of all that is on the map, here and on the devices of the team. `savedName` is for one
 * that has no title. Returns how many of its items could not be read, and whether the map has been saved.
 */
export async function openSnapshot(
  snapshot: AnySnapshot,
  savedName: string,
): Promise<{ unreadable: number; isSaved: boolean }> {
  await loadMapItems(); // otherwise what is stored would come back beside the new items
  const records = snapshot.objects.flatMap((record) => readItem(record) ?? []);
  const unreadable = snapshot.objects.length - records.length;
  if (records.length === 0 && unreadable > 0) throw new Error(translateText('Nothing in this map could be read'));
  if (editingObject()) closeEditDialog();
  forgetUndo(); // it would put items of the present map into the other

  const before = mapObjects();
  replaceObjects([]);
  replaceFolders(readFolders(snapshot.folders));
  replacePeriods(readPeriods(snapshot.opperiods));
  const known = new Map(before.map((item) => [String(item.id), item]));
  const changed = records.map((record) => addSavedItem(followItem(record, known.get(String(record.id)))));
  const saved = commitChange({ changed, removed: before.filter(({ id }) => !findObject(id)) });
  showView(snapshot);
  showTitle(titleOf(snapshot, savedName));
  return { unreadable, isSaved: await saved };
}

/**
 * The record in the place of an item that is there: a map from another device comes without its photo, and has to be newer
 * than what a clock that runs ahead has changed.
 */
const followItem = (record: NewMapObject, item: Partial<MapObject> = {}): NewMapObject => ({
  ...record,
  ...missingOwnFields(record, item),
  updatedAt: Math.max(record.updatedAt ?? 0, item.updatedAt ?? 0),
});

function showView({ center, zoom }: AnySnapshot): void {
  const point = readPoint(center);
  if (point && typeof zoom === 'number' && Number.isFinite(zoom)) currentMap()?.setView(point, zoom);
}

/** The present map gets the name under which it is saved, unless it has a title. */
export function nameUntitledMap(savedName: string): void {
  if (!hasTitle(settings.mapTitle) && hasTitle(savedName)) showTitle(savedName);
}

function showTitle(title: string): void {
  settings.mapTitle = title;
  const field = document.getElementById('mapTitle') as HTMLInputElement | null;
  if (field) field.value = title;
  void saveSettings(); // the title belongs to the items, which are saved too
}
