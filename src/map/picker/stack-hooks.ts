/** What the map and its part of the Layers panel call of the overlays and style tweaks. */
import { hook } from '../../core/hook';
import { settings } from '../../core/settings/settings';
import { pageAction } from '../../ui/page-actions';
import type { GeoJsonOverlay, TileLayer } from '../basemaps/layer-objects';

const nothing = (): void => {};

/** A heading of the Layers panel, translated, with the overlays or tweaks below it. */
export type MenuGroup = {
  label: string;
  items: { key: string; label?: string; icon?: string; tag?: 'online' | 'offline' }[];
};

// The overlay stack
/** The keys of the overlays, the lowest first; not all of them are on the map. */
export const overlayStack = hook((): string[] => settings.overlayOrder ?? []);
/** Also draws the overlays and the layers panel again. */
export const addToOverlayOrder = hook((_key: string): void => {});
/**
 * The layers that aren't in the catalogue: terrain shadings, the user's own sources, and saved maps and basemaps laid
 * over the basemap. They are drawn in this order until the stack has them.
 */
export const otherOverlays = hook((): [key: string, layer: TileLayer | GeoJsonOverlay][] => []);
export const isOverlayOnMap = hook((_key: string): boolean => false);
export const overlayOpacityPercent = hook((_key: string): number => 100);
export const stackSetOpacity = hook((_key: string, _percent: number): void => {});
export const stackToggleOff = hook((_key: string): void => {});
/** Asks for a missing provider key first. */
export const addStackLayerFromSelect = pageAction<[key: string]>('addStackLayerFromSelect');

// The other entries of the layer catalogue
export const overlayGroups = hook((): MenuGroup[] => []);
export const renderOverlayCatalog = hook(nothing);
export const styleTweakGroups = hook((): MenuGroup[] => []);
export const isStyleTweakActive = hook((_key: string): boolean => false);
export const toggleStyleTweak = hook((_key: string): void => {});
export const renderStyleTweakList = hook(nothing);
