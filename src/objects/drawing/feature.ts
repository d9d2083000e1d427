/** The tools that put items on the map. */
import { installDraftGestures } from './canvas-gestures';
import { leaveSheetWithChoice } from './tools-sheet';

export { startAdd } from './drawing-tools';
export {
  exitTool as _qToolExit,
  finishActiveTool as _qToolFinish,
  resetDrawingTools,
  undoToolStep as _qToolUndo,
} from './tool-control';
export { closeAddMenu, toggleAddMenu } from './tools-sheet';

export function start(): void {
  installDraftGestures();
  // The sheet's element has to be in the page by now: it is looked up once, and without it no
  // listener is attached.
  leaveSheetWithChoice();
}
