/*
 * Drives `applyConnectivityChange` with an empty object as the map and a faked `navigator.onLine`,
 * and reads from each layer's `_onMap` what is shown. The hillshade isn't among the live overlays,
 * so it stays on the map throughout.
 */
import { expect, test, vi } from 'vitest';
import { settings } from '../../core/settings/settings';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { createTileLayer } from '../../map/basemaps/layer-objects';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { applyConnectivityChange } from './connectivity';

test('live overlays leave the map with the network, and come back if they are still switched on', () => {
  const map = {} as MapView;
  setCurrentMap(map);
  for (const key of ['wildfire', 'smoke', 'hillshade']) {
    const layer = createTileLayer('');
    layer.addTo(map);
    overlayLayers.set(key, layer);
    settings.overlayState[key] = { on: true };
  }
  const listShown = () => [...overlayLayers].filter(([, { _onMap }]) => _onMap).map(([key]) => key);

  const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  applyConnectivityChange();
  expect([document.documentElement.dataset.offline, listShown()]).toEqual(['on', ['hillshade']]);

  // Switched off while the network is gone: on its return the setting of that moment counts, so
  // only the wildfire is added again.
  settings.overlayState.smoke = { on: false };
  online.mockReturnValue(true);
  applyConnectivityChange();
  expect([document.documentElement.dataset.offline, listShown()]).toEqual(['off', ['wildfire', 'hillshade']]);
});
