/** What the page's keys and clicks tell tools that may not have loaded. */
import { hook } from '../core/hook';

const nothing = (): void => {};

// Navigation and point info
export const closeBearingTool = hook(nothing);
export const exitPointInfo = hook(nothing);
