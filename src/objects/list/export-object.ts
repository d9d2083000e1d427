/** Hands an item to the user as a file. */
import { translateText } from '../../core/i18n/translation';
import { saveOrShareExport } from '../../ui/save-file';
import { showToast } from '../../ui/toasts';
import { objectToGeoJsonFeature } from '../store/item-hooks';
import type { MapObject } from '../store/map-object';

export async function exportObjectGeoJson(item: MapObject): Promise<void> {
  const feature = await objectToGeoJsonFeature(item);
  // Some items have no GeoJSON form: the user is told so, and no file is made.
  if (!feature) {
    showToast(translateText('Items of this kind can’t be exported. A saved map keeps them.'), { type: 'warn' });
    return;
  }
  // Each character other than a letter from a to z or a digit becomes an underscore: “Hut 2/B”
  // gives `Hut_2_B.geojson`. An empty name gives `item.geojson`.
  const name = `${(item.name || 'item').replace(/[^a-z0-9]/gi, '_')}.geojson`;
  await saveOrShareExport(JSON.stringify(feature, null, 2), name, 'application/geo+json');
}
