/** The tools that put items on the map. */
import { installDraftGestures } from './canvas-gestures';

export { startAdd } from './drawing-tools';
export {
  exitTool as _qToolExit,
  finishActiveTool as _qToolFinish,
  resetDrawingTools,
  undoToolStep as _qToolUndo,
} from './tool-control';
export { closeAddMenu, toggleAddMenu } from './tools-sheet';

export const start = installDraftGestures;
