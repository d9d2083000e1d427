/** What the readers of all formats make of a file, and how it gets onto the map. */
import type { LatLng } from '../../core/geo/lat-lng';
import { addMapObjects } from '../../objects/store/local-changes';
import type { NewMapObject, SearchPeriod } from '../../objects/store/map-object';
import { addToFolder, folderIdByName } from '../../objects/store/object-store';
import { loadMapItems } from '../../objects/store/persistence';
import { addSearchPeriods } from '../../objects/store/search-periods';

/** Files name their folders. */
export type ReadItem = NewMapObject & { folder?: string };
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

function addToNamedFolder({ folder, ...item }: ReadItem) {
  return addToFolder({ ...item, folderId: folderIdByName(folder ?? '') });
}

/** What the map has already is not added again, and makes no folder. */
export async function addReadItems({ items, periods = [] }: Pick<Reading, 'items' | 'periods'>): Promise<void> {
  await loadMapItems(); // otherwise what is stored could not be recognised
  addSearchPeriods(periods);
  addMapObjects(items, addToNamedFolder);
}
