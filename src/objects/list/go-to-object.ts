/** Shows an item on the part of the map that no panel covers. */
import { centreInFreeView, coveredEdges } from '../../map/camera/free-view';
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
    const { top, bottom, left, right } = coveredEdges();
    const padding = { top: top + margin, bottom: bottom + margin, left: left + margin, right: right + margin };
    map.fitBounds(latlngs, { padding, maxZoom: Math.max(nearestZoom, map.getZoom()) });
  } else if (latlng) {
    centreInFreeView(latlng, { zoom: Math.max(nearZoom, map.getZoom()), animate: false });
  }
}
