/** Runs what stands in the toolbar and its flyouts, by press or key. */
import { leaveDrawingTool } from '../../objects/drawing/tool-control';
import { activeTool } from '../../objects/drawing/tool-state';
import { loadedAction, runPageAction } from '../../ui/page-actions';
import { isArmed, type ToolbarItem } from './toolbar-items';

/** The tool in use is put down when it is chosen again. Nothing starts while the user keeps an unsaved sketch. */
export async function runToolbarItem(item: ToolbarItem): Promise<void> {
  const [action, ...args] = item.call ?? [];
  if (!action) return;
  if (item.armed || action === 'startAdd') {
    const isInUse = isArmed(item, activeTool());
    if (!(await leaveDrawingTool()) || isInUse) return;
    loadedAction('cancelAreaSelect')();
  }
  await runPageAction(action, ...args);
}
