/** Navigation to a point or along a line, and the planning of routes. */
import { transientLayers } from '../../map/map-hooks';
import { gpsChangeListeners, gpsOffListeners, positionListeners } from '../position/gps-state';
import { pauseNavigation, redrawNavigation, renderNavBar, updateNavigation } from './navigation';
import { checkOffRoute, stopNavigate } from './route-following';
import { redrawRoutePlan } from './route-plan';

export { setNavExpanded } from './nav-bar';
export { navigateAlongLine, navigateToPoint, startNavigatePick, stopNavigation } from './navigation';
export { navigateRoute } from './route-following';
export { startRoutePlan } from './route-plan';
/**
 * Exported from the import above, because `start` uses it as well.
 */
export { stopNavigate };

export function start(): void {
  positionListeners.add(updateNavigation);
  // The position marked as first isn't compared with the route; each later one is, as a plain
  // latitude and longitude.
  positionListeners.add(({ coords }, isFirst) => {
    if (!isFirst) checkOffRoute({ lat: coords.latitude, lng: coords.longitude });
  });
  gpsChangeListeners.add(renderNavBar);
  gpsOffListeners.add(pauseNavigation);
  gpsOffListeners.add(stopNavigate);
  // A new basemap style drops what was drawn on the map, so the navigation and the planned route
  // are both drawn again.
  transientLayers.add(redrawNavigation);
  transientLayers.add(redrawRoutePlan);
}
