/**
 * Switches an overlay and remembers it, whatever its kind. Its layer is in `overlayLayers` by then, and does the rest
 * when it is put on the map and taken off.
 */
import { type OverlayStateEntry, settings } from '../../core/settings/settings';
import { saveSettings, scheduleSettingsSave } from '../../core/settings/settings-storage';
import { overlayLayers } from '../basemaps/layer-catalogue';
import { refreshLayersPanel } from '../map-hooks';
import { currentMap } from '../map-view';
import { overlayStack } from './active-overlays';
import { syncOverlays } from './sync-overlays';

export function switchOverlay(key: string, isOn: boolean): void {
  const layer = overlayLayers.get(key);
  const map = currentMap();
  if (!layer || !map) return;
  changeState(key, { on: isOn });
  // While it is on the map it has a place, also without one in the order.
  if (isOn) {
    addToOverlayOrder(key);
    layer.addTo(map);
  } else {
    layer.remove();
    removeFromOverlayOrder(key);
  }
  syncOverlays();
  refreshLayersPanel();
  void saveSettings();
}

/** The percentage may come from a slider or from outside: it is rounded, and what is no number counts as 0. */
export function setOverlayOpacity(key: string, percent: unknown): void {
  const opacity = Math.min(100, Math.max(0, Math.round(Number(percent)) || 0)) / 100;
  overlayLayers.get(key)?.setOpacity(opacity);
  changeState(key, { opacity });
  scheduleSettingsSave();
  syncOverlays();
  refreshLayersPanel();
}

function changeState(key: string, change: OverlayStateEntry): void {
  const keepState = overlayLayers.get(key)?._keepState;
  if (keepState) keepState(change);
  else settings.overlayState[key] = { ...settings.overlayState[key], ...change };
}

/** On top of the others, unless it has its place. For overlays whose switch is kept elsewhere. */
export function addToOverlayOrder(key: string): void {
  changeOverlayOrder([...new Set([...overlayStack(), key])]);
}

export function removeFromOverlayOrder(key: string): void {
  changeOverlayOrder(overlayStack().filter((other) => other !== key));
}

export function changeOverlayOrder(order: string[]): void {
  settings.overlayOrder = order;
  scheduleSettingsSave();
  syncOverlays();
  refreshLayersPanel();
}
