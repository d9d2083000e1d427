/** What the page's keys and clicks tell tools that may not have loaded. */
import { hook } from '../core/hook';

const nothing = (): void => {};

// Measuring, navigation and point info
export const endMeasureTool = hook(nothing);
export const closeBearingTool = hook(nothing);
export const exitPointInfo = hook(nothing);
