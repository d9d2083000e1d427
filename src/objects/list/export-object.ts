/** Hands an item to the user as a file. */
import { objectToGeoJsonFeature } from '../later-features';
import type { MapObject } from '../store/map-object';

export function exportObjectGeoJson(item: MapObject): void {
  const feature = objectToGeoJsonFeature(item);
  if (!feature) return;
  const file = new Blob([JSON.stringify(feature, null, 2)], { type: 'application/geo+json' });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = `${(item.name || 'item').replace(/[^a-z0-9]/gi, '_')}.geojson`;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000); // some browsers read it after the click
}
