/** What the settings call of features that aren't part of the app yet. */
import { hook } from '../core/hook';
import type { MapView } from '../map/map-view';

const nothing = (): void => {};

// Terrain
export const setColorblindPalette = hook((_on: boolean): void => {});
/** Forgets the computed tiles and draws the shading overlays again. */
export const redrawShading = hook(nothing);
export const toggleSlopeAngle = hook((_on: boolean): unknown => undefined);
export const toggleSlopeAspect = hook((_on: boolean): unknown => undefined);
export const toggleUtmGrid = hook((_on: boolean): void => {});
export const setUtmGridOpacity = hook((_opacity: number): void => {});

// Overlays
export type OverlayLayer = { addTo(map: MapView): unknown; setOpacity(opacity: number): unknown };
export const basemapOverlayLayer = hook((_key: string): OverlayLayer | undefined => undefined);
export const archiveOverlayLayer = hook(async (_archiveId: string): Promise<OverlayLayer | undefined> => undefined);

// Exports and account
export const deleteAllExports = hook(async (): Promise<number> => 0);
export const cloudSyncClient = hook((): { start(): void; stop(): void } | null => null);
