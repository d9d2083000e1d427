/** Writes all map items into a file, whether they are shown or not. */
import { translateText } from '../core/i18n/translation';
import type { MapObject } from '../objects/store/map-object';
import { mapObjects } from '../objects/store/object-store';
import { loadMapItems } from '../objects/store/persistence';
import { saveOrShareExport } from '../ui/save-file';
import { showToast } from '../ui/toasts';
import { buildCsv } from './formats/write-csv';
import { buildGeoJson } from './formats/write-geojson';
import { buildGpx } from './formats/write-gpx';
import { buildKml } from './formats/write-kml';

async function exportItems(write: (items: readonly MapObject[]) => string, name: string, mime: string): Promise<void> {
  await loadMapItems(); // a backup made right after the start must be whole
  await saveOrShareExport(write(mapObjects()), name, mime);
}

const datedName = (ending: string): string => `quarlith-${new Date().toISOString().slice(0, 10)}.${ending}`;

export const exportMap = (): Promise<void> => exportItems(buildGeoJson, datedName('geojson'), 'application/geo+json');
export const exportGPX = (): Promise<void> => exportItems(buildGpx, datedName('gpx'), 'application/gpx+xml');
export const exportKML = (): Promise<void> =>
  exportItems(buildKml, datedName('kml'), 'application/vnd.google-earth.kml+xml');

export async function exportCSV(): Promise<void> {
  await exportItems(buildCsv, 'quarlith_objects.csv', 'text/csv');
  showToast(translateText('Exported {length} objects to CSV', { length: mapObjects().length }));
}
