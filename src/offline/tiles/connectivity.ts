/** What the page does when the network goes and comes back. */

import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import * as hooks from '../../map/map-hooks';
import { activeTool, refreshLayersPanel, resetRoutePlan } from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { isOverlayOn } from '../../map/overlays/active-overlays';
import { addToOverlayOrder } from '../../map/overlays/overlay-switch';
import { resetDrawingTools } from '../../objects/drawing/tool-control';
import { renderAddLayerSelect } from './overlay-hooks';

/** Without a network they would show what is no longer so. */
const liveOverlayKeys = ['avalanche', 'wildfire', 'nexradRadar', 'windPlot', 'fireHotspots', 'smoke', 'snowDepth'];

/** The live overlays taken off the map. */
const state = moduleState(() => ({ suspended: [] as string[] }));

/** Runs when the network changes, and when the settings are applied. */
export function applyConnectivityChange(): void {
  document.documentElement.dataset.offline = isOnline() ? 'off' : 'on';
  if (isOnline()) resumeLiveOverlays();
  else {
    suspendLiveOverlays();
    if (activeTool() === 'route') {
      resetRoutePlan();
      resetDrawingTools();
    }
  }
  renderAddLayerSelect();
}

function suspendLiveOverlays(): void {
  const shown = liveOverlayKeys.filter((key) => overlayLayers.get(key)?._onMap);
  for (const key of shown) overlayLayers.get(key)?.remove();
  if (shown.length === 0) return;
  state.suspended.push(...shown);
  refreshLayersPanel();
}

/** Those switched off in the meantime stay off. */
function resumeLiveOverlays(): void {
  const map = currentMap();
  if (!map) return;
  for (const key of state.suspended.splice(0)) {
    const layer = overlayLayers.get(key);
    if (!layer || layer._onMap || !isOverlayOn(key)) continue;
    try {
      layer.addTo(map);
      addToOverlayOrder(key);
    } catch (error) {
      recordError(error, 'overlay-reconnect');
    }
  }
}

hooks.applyConnectivityChange.connect(applyConnectivityChange);
