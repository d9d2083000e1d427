/** What the readers of all formats make of a file, and how it gets onto the map. */
import type { LatLng } from '../../core/geo/lat-lng';
import { addMapObjects } from '../../objects/store/local-changes';
import type { NewMapObject, SearchPeriod } from '../../objects/store/map-object';
import { createMapObject, folderIdByName } from '../../objects/store/object-store';
import { loadMapItems } from '../../objects/store/persistence';
import { addSearchPeriods } from '../../objects/store/search-periods';

/** Files name their folders. `fileId` is by what clues of the same file name their assignment. */
export type ReadItem = NewMapObject & { folder?: string; fileId?: string };
export type Reading = {
  items: ReadItem[];
  periods?: SearchPeriod[];
  /** The file holds more than could be read. */
  isPartial: boolean;
};

export const toPlace = (lat: number, lng: number): LatLng | undefined =>
  Math.abs(lat) <= 90 && Math.abs(lng) <= 180 ? { lat, lng } : undefined;

/** Those that are on the earth; undefined when fewer than `least` are left. What is lost is noted. */
export function keepPlaces(reading: Reading, points: (LatLng | undefined)[], least: number): LatLng[] | undefined {
  const places = points.filter((point) => point !== undefined);
  const isEnough = places.length >= least;
  if (places.length < points.length || (places.length > 0 && !isEnough)) reading.isPartial = true;
  return isEnough ? places : undefined;
}

function addToNamedFolder({ folder, fileId: _, ...item }: ReadItem) {
  return createMapObject({ ...item, folderId: folderIdByName(folder ?? '') });
}

/** What the map has already is not added again, and makes no folder. */
export async function addReadItems({ items, periods = [] }: Pick<Reading, 'items' | 'periods'>): Promise<void> {
  await loadMapItems(); // otherwise what is stored could not be recognised
  addSearchPeriods(periods);
  const fileIds = new Set(items.map(({ fileId }) => fileId));
  const isLinked = ({ clue, fileId }: ReadItem) => !fileId && fileIds.has(String(clue?.assignmentId));
  const others = items.filter((item) => !isLinked(item));
  const added = addMapObjects(others, addToNamedFolder);
  const ids = new Map(others.map(({ fileId }, index) => [fileId, String(added[index].id)]));
  const link = ({ clue, ...item }: ReadItem) => ({
    ...item,
    clue: { ...clue, assignmentId: ids.get(String(clue?.assignmentId)) },
  });
  addMapObjects(items.filter(isLinked).map(link), addToNamedFolder);
}
