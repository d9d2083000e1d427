/**
 * What the page's keys and clicks call of tools that aren't part of the app yet. A tool that arrives is imported where
 * its hook is called, and its hook goes.
 */
import { hook } from '../core/hook';

const nothing = (): void => {};

// Measuring, navigation and point info
export const endMeasureTool = hook(nothing);
export const closeBearingTool = hook(nothing);
export const exitPointInfo = hook(nothing);
