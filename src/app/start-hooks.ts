/**
 * What start-up calls of features that aren't part of the app yet, each at its place in the order. No feature has loaded by
 * then: one that arrives is brought with `import()` where its hook is called, and its hook goes. What needs no place in the
 * order is in the feature's own `start`.
 */
import { hook } from '../core/hook';

const nothing = (): void => {};
const nothingLater = async (): Promise<void> => {};

// Account
export const initAccount = hook(nothingLater);
export const startFeedbackQueueFlush = hook(nothing);
export const startAutoErrorReports = hook((_options: { version: string; platform: () => string }): void => {});
export const showAuthGate = hook(nothingLater);
export const isSignedIn = hook((): boolean => false);
export const startFriendsPolling = hook(nothing);
export const startCloudSync = hook(nothing);

// Plugins
export const ensurePluginHost = hook(nothing);
export const deliverOutgoing = hook((_frame: unknown): void => {});
