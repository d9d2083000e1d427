/** The page actions of the map items. */
import { drawingActions } from './drawing/drawing-tools';
import { editDialogActions } from './editor/edit-dialog';
import { styleEditorActions } from './editor/style-editor';
import { objectsListActions } from './list/objects-list';
import { confirmClearMap } from './marker/clear-map';
import { markerDetailActions } from './marker/marker-detail';
import { markerMoveActions } from './marker/marker-move';
import { photoViewerActions } from './marker/photo-viewer';

/**
 * Merges the action groups into one flat object. A name found in two groups keeps the value of the
 * group spread later, and confirmClearMap, written last, would win over any of them.
 */
export const objectActions = {
  ...drawingActions,
  ...editDialogActions,
  ...styleEditorActions,
  ...objectsListActions,
  ...markerDetailActions,
  ...markerMoveActions,
  ...photoViewerActions,
  confirmClearMap,
};
