/** What the map and its part of the Layers panel call of the overlays and style tweaks. */
import { hook } from '../../core/hook';
import { pageAction } from '../../ui/page-actions';

const nothing = (): void => {};

/** A heading of the Layers panel, translated, with the overlays or tweaks below it. */
export type MenuGroup = {
  label: string;
  items: { key: string; label?: string; icon?: string; tag?: 'online' | 'offline' }[];
};

// The overlay stack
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
