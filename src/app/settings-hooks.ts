/** What the settings call of features that aren't part of the app yet. */
import { hook } from '../core/hook';

const nothing = (): void => {};

// Terrain
export const setColorblindPalette = hook((_on: boolean): void => {});
/** Forgets the computed tiles and draws the shading overlays again. */
export const redrawShading = hook(nothing);

// Exports and account
export const deleteAllExports = hook(async (): Promise<number> => 0);
export const cloudSyncClient = hook((): { start(): void; stop(): void } | null => null);
