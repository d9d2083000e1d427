/**
 * What the settings call of features that aren't part of the app yet. A feature that arrives is imported where its hook
 * is called, and its hook goes.
 */
import { hook } from '../core/hook';
import type { MapView } from '../map/map-view';

const nothing = (): void => {};

// Measuring
export const refreshGpsOverlays = hook('refreshGpsOverlays', nothing);
export const clearTapMeasure = hook('clearTapMeasure', nothing);

// Terrain
export const setColorblindPalette = hook('setColorblindPalette', (_on: boolean): void => {});
/** Forgets the computed tiles and draws the shading overlays again. */
export const redrawShading = hook('redrawShading', nothing);
export const toggleSlopeAngle = hook('toggleSlopeAngle', (_on: boolean): unknown => undefined);
export const toggleSlopeAspect = hook('toggleSlopeAspect', (_on: boolean): unknown => undefined);
export const toggleUtmGrid = hook('toggleUtmGrid', (_on: boolean): void => {});
export const setUtmGridOpacity = hook('setUtmGridOpacity', (_opacity: number): void => {});

// Overlays
export type OverlayLayer = { addTo(map: MapView): unknown; setOpacity(opacity: number): unknown };
export const basemapOverlayLayer = hook('basemapOverlayLayer', (_key: string): OverlayLayer | undefined => undefined);
export const archiveOverlayLayer = hook(
  'archiveOverlayLayer',
  async (_archiveId: string): Promise<OverlayLayer | undefined> => undefined,
);

// Exports and account
export const deleteAllExports = hook('deleteAllExports', async (): Promise<number> => 0);
export const cloudSyncClient = hook('cloudSyncClient', (): { start(): void; stop(): void } | null => null);
