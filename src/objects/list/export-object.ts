/** Hands an item to the user as a file. */
import { saveOrShareExport } from '../../ui/save-file';
import { objectToGeoJsonFeature } from '../store/item-hooks';
import type { MapObject } from '../store/map-object';

export async function exportObjectGeoJson(item: MapObject): Promise<void> {
  const feature = await objectToGeoJsonFeature(item);
  if (!feature) return;
  const name = `${(item.name || 'item').replace(/[^a-z0-9]/gi, '_')}.geojson`;
  await saveOrShareExport(JSON.stringify(feature, null, 2), name, 'application/geo+json');
}
