/** Shows an item on the map. */
import { currentMap } from '../../map/map-view';
import type { MapObject } from '../store/map-object';

const nearZoom = 14;
/** A small area would otherwise fill the screen at a zoom where no map has details. */
const nearestZoom = 17;
const margin = 56; // pixels

/** These are drawn around their position, whatever points they have besides. */
const centredKinds = new Set(['marker', 'waypoint', 'clue', 'range', 'sector']);

export function goToObject({ type, latlng, latlngs }: MapObject): void {
  const map = currentMap();
  if (!map) return;
  if (latlngs?.length && !(latlng && centredKinds.has(type))) {
    map.fitBounds(latlngs, { padding: margin, maxZoom: Math.max(nearestZoom, map.getZoom()) });
  } else if (latlng) {
    map.setView(latlng, Math.max(nearZoom, map.getZoom()));
  }
}
