/** What the page does when the network goes and comes back. */

import { attempt } from '../../core/error-log';
import { isOnline } from '../../core/network';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import * as hooks from '../../map/map-hooks';
import { refreshLayersPanel } from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { isOverlayOn, isOverlayOnMap, liveOverlayKeys } from '../../map/overlays/active-overlays';
import { renderAddLayerSelect } from './overlay-hooks';

/** Runs when the network changes, and when the settings are applied. */
export function applyConnectivityChange(): void {
  document.documentElement.dataset.offline = isOnline() ? 'off' : 'on';
  if (isOnline()) resumeLiveOverlays();
  else suspendLiveOverlays();
  renderAddLayerSelect();
}

/** Without a network they would show what is no longer so. The wind keeps its last reading. */
function suspendLiveOverlays(): void {
  for (const key of liveOverlayKeys) {
    if (key !== 'windPlot' && isOverlayOnMap(key)) overlayLayers.get(key)?.remove();
  }
  refreshLayersPanel();
}

function resumeLiveOverlays(): void {
  const map = currentMap();
  if (!map) return;
  for (const key of liveOverlayKeys) {
    if (isOverlayOn(key) && !isOverlayOnMap(key))
      void attempt('overlay-reconnect', () => overlayLayers.get(key)?.addTo(map));
  }
  refreshLayersPanel();
}

hooks.applyConnectivityChange.connect(applyConnectivityChange);
