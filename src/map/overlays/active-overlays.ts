/** The overlays that are on the map, whoever made them. */

import { settings } from '../../core/settings/settings';
import { overlayLayers } from '../basemaps/layer-catalogue';
import type { GeoJsonOverlay, TileLayer } from '../basemaps/layer-objects';
import { otherOverlays, overlayStack } from '../picker/stack-hooks';

/** From the lowest to the highest: in the user's order, and above them those that the order doesn't have yet. */
export function activeOverlays(): [key: string, layer: TileLayer | GeoJsonOverlay][] {
  const order = new Map(overlayStack().map((key, index) => [key, index]));
  const place = (key: string): number => order.get(key) ?? order.size;
  return [...overlayLayers, ...otherOverlays()]
    .filter(([, layer]) => layer._onMap)
    .sort(([a], [b]) => place(a) - place(b));
}

/** Whether the settings have the overlay switched on, also while it can't be shown. */
export function isOverlayOn(key: string): boolean {
  if (key === 'windPlot') return settings.windPlot;
  return Object.hasOwn(settings.overlayState, key) && settings.overlayState[key].on === true;
}
