/** How far the map zooms in: beyond what a basemap's tiles hold, they are drawn larger. */
import { currentMap } from '../map-view';

export const mapMaxZoom = 19;

/** The same for every basemap; a new style may have brought its own. */
export function applyBaseZoomLimits(): void {
  currentMap()?.setMaxZoom(mapMaxZoom);
}
