/** Shows items on the part of the map that no panel covers. */
import type { LatLng } from '../../core/geo/lat-lng';
import { centreInFreeView, coveredEdges } from '../../map/camera/free-view';
import { currentMap } from '../../map/map-view';
import type { MapObject } from '../store/map-object';
import { kindOf } from '../store/object-kinds';

const nearZoom = 14;
/** A small area would otherwise fill the screen at a zoom where no map has details. */
const nearestZoom = 17;
const margin = 56; // pixels

/** These are drawn around their position, whatever points they have besides. */
const centredShapes = new Set(['point', 'circle', 'rings', 'sector']);

export function goToObject({ type, latlng, latlngs }: MapObject): void {
  const isCentred = latlng && centredShapes.has(kindOf(type).shape ?? '');
  if (latlngs?.length && !isCentred) goToPoints(latlngs);
  else if (latlng) goToPoints([latlng]);
}

export function goToPoints(points: readonly LatLng[]): void {
  const map = currentMap();
  if (!map || points.length === 0) return;
  if (points.length > 1) {
    const { top, bottom, left, right } = coveredEdges();
    const padding = { top: top + margin, bottom: bottom + margin, left: left + margin, right: right + margin };
    map.fitBounds(points, { padding, maxZoom: Math.max(nearestZoom, map.getZoom()) });
  } else {
    centreInFreeView(points[0], { zoom: Math.max(nearZoom, map.getZoom()), animate: false });
  }
}
