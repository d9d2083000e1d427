/** Writes all map items into a file, whether they are shown or not. */
import { translatePlural, translateText } from '../core/i18n/translation';
import type { MapObject } from '../objects/store/map-object';
import { mapObjects } from '../objects/store/object-store';
import { loadMapItems } from '../objects/store/persistence';
import { saveOrShareExport } from '../ui/save-file';
import { showToast } from '../ui/toasts';
import { buildCsv } from './formats/write-csv';
import { buildGeoJson, objectToGeoJsonFeature } from './formats/write-geojson';
import { buildGpx } from './formats/write-gpx';
import { buildKml } from './formats/write-kml';

type Writer = (items: readonly MapObject[]) => string;

/** False after a failure, of which the user knows. */
async function exportItems(write: Writer, name: string, mime: string): Promise<boolean> {
  await loadMapItems(); // a backup made right after the start must be whole
  return saveOrShareExport(write(mapObjects()), name, mime);
}

/** Map files have no place for items of some kinds. */
async function exportMapFile(write: Writer, ending: string, mime: string): Promise<void> {
  const name = `quarlith-${new Date().toISOString().slice(0, 10)}.${ending}`;
  if (!(await exportItems(write, name, mime))) return;
  const missing = mapObjects().filter((item) => !objectToGeoJsonFeature(item)).length;
  if (missing === 0) return;
  const message = translatePlural(
    '{n} item isn’t in the file, because items of its kind can’t be exported. A saved map keeps them.',
    '{n} items aren’t in the file, because items of their kind can’t be exported. A saved map keeps them.',
    missing,
  );
  showToast(message, { type: 'warn', duration: 9000 });
}

export const exportMap = (): Promise<void> => exportMapFile(buildGeoJson, 'geojson', 'application/geo+json');
export const exportGPX = (): Promise<void> => exportMapFile(buildGpx, 'gpx', 'application/gpx+xml');
export const exportKML = (): Promise<void> => exportMapFile(buildKml, 'kml', 'application/vnd.google-earth.kml+xml');

export async function exportCSV(): Promise<void> {
  await exportItems(buildCsv, 'quarlith_objects.csv', 'text/csv');
  showToast(translateText('Exported {length} objects to CSV', { length: mapObjects().length }));
}
