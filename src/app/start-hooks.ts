/**
 * What start-up calls of features that aren't part of the app yet, each at its place in the order. A feature that
 * arrives is imported where its hook is called, and its hook goes.
 */
import { hook } from '../core/hook';

const nothing = (): void => {};
const nothingLater = async (): Promise<void> => {};

// Map
export const registerSlopeWmsProtocols = hook('registerSlopeWmsProtocols', nothing);

// Map items and saved maps
export const loadSavedMaps = hook('loadSavedMaps', nothingLater);
export const installPrintEntryPoints = hook('installPrintEntryPoints', nothing);
export const sweepNativeStorage = hook('sweepNativeStorage', async () => ({ deleted: 0, bytes: 0, legacy: 0 }));

// Overlays and conditions
export const loadCustomSources = hook('loadCustomSources', nothing);
export const renderCustomSources = hook('renderCustomSources', nothing);
export const restoreCustomSources = hook('restoreCustomSources', nothing);
export const restoreOverlayOrder = hook('restoreOverlayOrder', nothing);
export const initPoiTiles = hook('initPoiTiles', nothingLater);
export const setWindPlotOpacity = hook('setWindPlotOpacity', (_opacity: number): void => {});
export const toggleWindPlot = hook('toggleWindPlot', (_on: boolean): void => {});
export const followMapWithWindPlot = hook('followMapWithWindPlot', nothing);
export const startWeatherBox = hook('startWeatherBox', nothing);

// Account
export const initAccount = hook('initAccount', nothingLater);
export const startFeedbackQueueFlush = hook('startFeedbackQueueFlush', nothing);
export const startAutoErrorReports = hook(
  'startAutoErrorReports',
  (_options: { version: string; platform: () => string }): void => {},
);
export const showAuthGate = hook('showAuthGate', nothingLater);
export const isSignedIn = hook('isSignedIn', (): boolean => false);
export const startFriendsPolling = hook('startFriendsPolling', nothing);
export const startCloudSync = hook('startCloudSync', nothing);

// Receivers and plugins
export const initExternalGnssHotplug = hook('initExternalGnssHotplug', nothing);
export const ensurePluginHost = hook('ensurePluginHost', nothing);
export const deliverOutgoing = hook('deliverOutgoing', (_frame: unknown): void => {});

// Workspace
export const initShortcutKeys = hook('initShortcutKeys', nothing);
export const initSwipeToClose = hook('initSwipeToClose', nothing);
export const installDeveloperConsole = hook('installDeveloperConsole', nothing);
export const askFindYourMap = hook('askFindYourMap', nothing);
