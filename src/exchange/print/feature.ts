/** Map sheets on paper. */
import { lowerPrintPanel, wirePeek } from './panel-peek';
import { closePrintPanel, showSheetOnMap } from './print-panel';

export { printAssignments } from './assignment-sheets';
export { printIcs204 } from './ics-204';
export { _printExport, changePrintSetting, closePrintPanel, openPrintPanel, printToPDF } from './print-panel';

/**
 * The first callback runs when the panel closes, the second when it merely folds.
 */
export const lowerPrintSheet = (): void => lowerPrintPanel(closePrintPanel, showSheetOnMap);

/**
 * The panel must already be in the document, because its header is looked up at once.
 */
export const start = (): void => wirePeek(showSheetOnMap);
