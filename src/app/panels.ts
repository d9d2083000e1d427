/**
 * All that answers the user: tools, panels and dialogs. It is loaded once the map is drawn, or at the first press, so
 * that the map is there sooner. What start-up itself needs must not import from here.
 */
import { timeBootPhaseSync } from '../core/boot-trace';
import { addPageActions, hideDeadControls, setActionLoader } from '../core/page-actions';
import * as map from '../map/map-hooks';
import { renderBaseLayerStack } from '../map/picker/base-layer-stack';
import { installDraftGestures } from '../objects/drawing/canvas-gestures';
import { syncDraftLayers } from '../objects/drawing/draft-layers';
import * as drawing from '../objects/drawing/tool-control';
import { activeTool } from '../objects/drawing/tool-state';
import { closeObjectMenu } from '../objects/list/object-menu';
import { renderObjectsList } from '../objects/list/objects-list';
import { openClickedItems } from '../objects/marker/clicked-items';
import { isMovingMarker } from '../objects/marker/marker-move';
import { openDesktopContextMenu } from '../shell/desktop/context-menu';
import { actions } from './actions';
import { initEvents } from './document-events';

function connectHooks(): void {
  map.redrawBaseLayerStack.connect(renderBaseLayerStack);
  map.syncDraftLayers.connect(syncDraftLayers);
  map.activeTool.connect(activeTool);
  map.handleToolMapClick.connect(drawing.handleToolMapClick);
  map.finishTool.connect(drawing.finishTool);
  map.updateDrawingReadout.connect(drawing.updateDrawingReadout);
  map.sketchTo.connect(drawing.sketchTo);
  map.isMovingMarker.connect(isMovingMarker);
  map.openClickedItems.connect(openClickedItems);
  map.closeObjectMenu.connect(closeObjectMenu);
  map.openDesktopContextMenu.connect(openDesktopContextMenu);
}

export function startPanels(): void {
  for (const group of actions) addPageActions(group);
  setActionLoader();
  hideDeadControls(document);
  connectHooks();
  installDraftGestures();
  timeBootPhaseSync('initEvents', initEvents);
  timeBootPhaseSync('renderObjectsList', renderObjectsList);
}

export { enhanceAfterInit } from './startup/after-init';
