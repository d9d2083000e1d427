/**
 * All that answers the user: tools, panels and dialogs. It is loaded once the map is drawn, or at the first press, so
 * that the map is there sooner. What start-up itself needs must not import from here.
 */
import { renderOfflineArchives } from '../archives/archive-list';
import { timeBootPhaseSync } from '../core/boot-trace';
import { translateText } from '../core/i18n/translation';
import { useOfflineArchive as useOfflineArchiveHook } from '../map/basemaps/archive-hooks';
import * as map from '../map/map-hooks';
import { renderBaseLayerStack } from '../map/picker/base-layer-stack';
import { installDraftGestures } from '../objects/drawing/canvas-gestures';
import { syncDraftLayers } from '../objects/drawing/draft-layers';
import * as drawing from '../objects/drawing/tool-control';
import { activeTool } from '../objects/drawing/tool-state';
import { clickBesideEditor } from '../objects/editor/edit-dialog';
import { closeObjectMenu } from '../objects/list/object-menu';
import { renderObjectsList } from '../objects/list/objects-list';
import { openClickedItems } from '../objects/marker/clicked-items';
import { isMovingMarker } from '../objects/marker/marker-move';
import { restoreAreaSelection } from '../offline/areas/area-selection';
import { followOtherTabs } from '../offline/maps/other-tabs';
import { renderOfflineMaps } from '../offline/maps/render-maps';
import { useOfflineArchive } from '../offline/maps/use-archive';
import { applyConnectivityChange } from '../offline/tiles/connectivity';
import { _tileDownloadCancel } from '../offline/tiles/download-progress';
import { overlayName } from '../offline/tiles/overlay-hooks';
import { _quarlResetWarmTileMemo, prefetchViewportTiles, schedulePrefetch } from '../offline/tiles/prefetch';
import { onEvicted, quarlCacheBudget } from '../offline/tiles/tile-budget';
import { samplePanVelocity } from '../offline/tiles/view-movement';
import { overlayTable } from '../overlays/overlay-table';
import { openDesktopContextMenu } from '../shell/desktop/context-menu';
import { addPageActions, hideDeadControls, setActionLoader } from '../ui/page-actions';
import { actions } from './actions';
import { initEvents } from './document-events';
import { addPageGlobals } from './page-globals';

/**
 * Puts the real functions behind the hooks. Code that start-up needs imports only the hooks, and
 * so can call tools and panels without pulling this module into the first load. What is called
 * before this point doesn't reach the functions here.
 */
function connectHooks(): void {
  map.redrawBaseLayerStack.connect(renderBaseLayerStack);
  map.syncDraftLayers.connect(syncDraftLayers);
  map.restoreAreaSelection.connect(restoreAreaSelection);
  // Both sides have the same name: the hook is in map-hooks, and the answer comes from the state
  // of the drawing tools.
  map.activeTool.connect(activeTool);
  map.handleToolMapClick.connect(drawing.handleToolMapClick);
  map.finishTool.connect(drawing.finishTool);
  map.updateDrawingReadout.connect(drawing.updateDrawingReadout);
  map.sketchTo.connect(drawing.sketchTo);
  map.clickBesideEditor.connect(clickBesideEditor);
  map.isMovingMarker.connect(isMovingMarker);
  map.openClickedItems.connect(openClickedItems);
  map.closeObjectMenu.connect(closeObjectMenu);
  map.openDesktopContextMenu.connect(openDesktopContextMenu);
  map.samplePanVelocity.connect(samplePanVelocity);
  map.schedulePrefetch.connect(schedulePrefetch);
  map.prefetchViewportTiles.connect(prefetchViewportTiles);
  map.applyConnectivityChange.connect(applyConnectivityChange);
  // The label is translated at each call, so the name follows a change of language. A key that
  // isn't in the table gives undefined, and nothing is translated.
  overlayName.connect((key) => {
    const label = overlayTable.get(key)?.label;
    return label && translateText(label);
  });
  onEvicted(_quarlResetWarmTileMemo);
  renderOfflineArchives.connect(renderOfflineMaps);
  useOfflineArchiveHook.connect(useOfflineArchive);
}

/**
 * loadPanels calls this right after the import and keeps one promise for all callers, so it runs
 * once if it succeeds. If a step throws, that promise is dropped and the next press runs all the
 * steps again, including those that had succeeded.
 */
export function startPanels(): void {
  for (const group of actions) addPageActions(group);
  // Called without a loader, in place of the loadPanels that was set at start. It comes after the
  // loop, when the actions have been added and no longer need loading.
  setActionLoader();
  hideDeadControls(document);
  // Has to come before renderOfflineArchives below, which is itself a hook and reaches
  // renderOfflineMaps only once connected.
  connectHooks();
  // These join the globals that the entry set earlier; their functions come from modules that this
  // one imports.
  addPageGlobals({ quarlCacheBudget, _quarlResetWarmTileMemo, _tileDownloadCancel });
  installDraftGestures();
  timeBootPhaseSync('initEvents', initEvents);
  timeBootPhaseSync('renderObjectsList', renderObjectsList);
  followOtherTabs();
  renderOfflineArchives(); // the list may be there already
  // A change that happened before the hook was connected didn't reach this function, so it is
  // called once directly.
  applyConnectivityChange(); // the network may be gone already
}

export { enhanceAfterInit } from './startup/after-init';
