/** Which overlays are on the map, and in which order they lie. `overlayLayers` has the layer of every one. */
import { countActiveOverlays } from '../../core/device-profile';
import { settings } from '../../core/settings/settings';
import { overlayLayers } from '../basemaps/layer-catalogue';
import type { GeoJsonOverlay, TileLayer } from '../basemaps/layer-objects';

export const isOverlayOnMap = (key: string): boolean => overlayLayers.get(key)?._onMap === true;

/**
 * The keys of the overlays from the lowest to the highest, in the user's order and above them those that it lacks. Not
 * all of them are on the map: a key keeps its place while its overlay can't be shown.
 */
export function overlayStack(): string[] {
  const order = Array.isArray(settings.overlayOrder) ? settings.overlayOrder : [];
  return [...new Set([...order, ...[...overlayLayers.keys()].filter(isOverlayOnMap)])];
}

/** From the lowest to the highest. */
export const activeOverlays = (): [key: string, layer: TileLayer | GeoJsonOverlay][] =>
  overlayStack().flatMap((key) => {
    const layer = overlayLayers.get(key);
    return layer?._onMap ? [[key, layer]] : [];
  });

export const overlayOpacityPercent = (key: string): number =>
  Math.round((overlayLayers.get(key)?.getOpacity() ?? 1) * 100);

/** Whether the settings have the overlay switched on, also while it can't be shown. */
export const isOverlayOn = (key: string): boolean =>
  Object.hasOwn(settings.overlayState, key) && settings.overlayState[key].on === true;

countActiveOverlays.connect(() => activeOverlays().length);
