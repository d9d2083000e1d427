/** Puts the overlays that were on back on the map, with their opacity. */
import { attempt, recordError } from '../core/error-log';
import { isOnline } from '../core/network';
import { type OverlayStateEntry, settings } from '../core/settings/settings';
import { overlayLayers } from '../map/basemaps/layer-catalogue';
import { currentMap, type MapView } from '../map/map-view';
import { syncOverlays } from '../map/overlays/sync-overlays';
import { overlayTable } from '../overlays/overlay-table';

function restoreOverlay(map: MapView, key: string, entry: OverlayStateEntry): void {
  const layer = overlayLayers.get(key);
  if (typeof entry.opacity === 'number') layer?.setOpacity(entry.opacity);
  const overlay = overlayTable.get(key);
  if (overlay?.kind === 'computed' && overlay.startsOff) entry.on = false; // its next switch-on is the user's
  const comesLater = overlay?.isLive && !isOnline(); // with the network
  if (!entry.on || comesLater) return;
  if (layer) layer.addTo(map);
  else void showLater(key);
}

/** What makes its layer only when it's wanted isn't part of the first view. */
async function showLater(key: string): Promise<void> {
  try {
    const { showOverlay } = await import('../overlays/stack/overlay-kinds');
    await showOverlay(key);
  } catch (error) {
    recordError(error, 'restore-overlay', 'warn'); // of a saved map that can't be read, the list of maps says why
  }
}

/** One overlay that fails leaves the others. */
export function restoreOverlays(): void {
  const map = currentMap();
  if (!map) return;
  settings.overlayState.windPlot = { ...settings.overlayState.windPlot, on: settings.windPlot }; // a setting of its own
  for (const [key, entry] of Object.entries(settings.overlayState)) {
    void attempt('restore-overlay', () => restoreOverlay(map, key, entry));
  }
  syncOverlays();
}
