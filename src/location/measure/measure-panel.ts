/** The sheet with the tools that measure. */
import '../../objects/drawing/tools-sheet.css'; // the same buttons
import { closePanel, isPanelOpen, openPanel } from '../../ui/sheets';
import { dismissMeasure } from './measure-tools';

export function closeMeasure(): void {
  closePanel('measurePanel');
  dismissMeasure();
}

export const toggleMeasure = (): void => (isPanelOpen('measurePanel') ? closeMeasure() : openPanel('measurePanel'));
