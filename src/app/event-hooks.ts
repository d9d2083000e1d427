/** What the page's keys and clicks tell tools that may not have loaded. */
import { hook } from '../core/hook';

const nothing = (): void => {};

// Point info
export const exitPointInfo = hook(nothing);
