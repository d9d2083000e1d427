/**
 * What start-up calls of the account, each at its place in the order. No feature has loaded by then: one that arrives is
 * brought with `import()` where its hook is called, and its hook goes. What needs no place in the order is in the feature's
 * own `start`.
 */
import { hook } from '../core/hook';

export const initAccount = hook(async (): Promise<void> => {});
export const showAuthGate = hook(async (): Promise<void> => {});
