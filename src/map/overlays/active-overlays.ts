/** Which overlays are on the map, and in which order they lie. `overlayLayers` has the layer of every one. */
import { countActiveOverlays } from '../../core/device-profile';
import { settings } from '../../core/settings/settings';
import { overlayLayers } from '../basemaps/layer-catalogue';
import type { GeoJsonOverlay, TileLayer } from '../basemaps/layer-objects';

/** The keys of the overlays in the user's order, the lowest first; not all of them are on the map. */
export const overlayStack = (): readonly string[] =>
  Array.isArray(settings.overlayOrder) ? settings.overlayOrder : [];

/** From the lowest to the highest: in the user's order, and above them those that the order doesn't have. */
export function activeOverlays(): [key: string, layer: TileLayer | GeoJsonOverlay][] {
  const order = new Map(overlayStack().map((key, index) => [key, index]));
  const place = (key: string): number => order.get(key) ?? order.size;
  return [...overlayLayers].filter(([, layer]) => layer._onMap).sort(([a], [b]) => place(a) - place(b));
}

export const isOverlayOnMap = (key: string): boolean => overlayLayers.get(key)?._onMap === true;

export const overlayOpacityPercent = (key: string): number =>
  Math.round((overlayLayers.get(key)?.getOpacity() ?? 1) * 100);

/** Whether the settings have the overlay switched on, also while it can't be shown. */
export function isOverlayOn(key: string): boolean {
  if (key === 'windPlot') return settings.windPlot;
  return Object.hasOwn(settings.overlayState, key) && settings.overlayState[key].on === true;
}

countActiveOverlays.connect(() => activeOverlays().length);
