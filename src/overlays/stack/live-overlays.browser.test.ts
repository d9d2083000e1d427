import { expect, test, vi } from 'vitest';
import { settings } from '../../core/settings/settings';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { createTileLayer } from '../../map/basemaps/layer-objects';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { applyConnectivityChange } from './live-overlays';

test('live overlays leave the map with the network, which is said once, and come back if they are still switched on', () => {
  const map = { getLayersOrder: () => [] } as unknown as MapView;
  setCurrentMap(map);
  for (const key of ['smoke', 'wildfire', 'hillshade']) {
    const layer = createTileLayer('');
    layer.addTo(map);
    overlayLayers.set(key, layer);
    settings.overlayState[key] = { on: true };
  }
  const listShown = () => [...overlayLayers].filter(([, { _onMap }]) => _onMap).map(([key]) => key);
  const message = () => document.getElementById('qStatusBanner')?.textContent ?? '';

  const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  applyConnectivityChange();
  expect([document.documentElement.dataset.offline, listShown()]).toEqual(['on', ['hillshade']]);
  expect(message()).toBe(
    'Not shown without a connection: Active wildfires (NIFC), Smoke forecast, near surface (NOAA)',
  );
  document.getElementById('qStatusBanner')?.replaceChildren();
  applyConnectivityChange();
  expect(message()).toBe('');

  settings.overlayState.smoke = { on: false };
  online.mockReturnValue(true);
  applyConnectivityChange();
  expect([document.documentElement.dataset.offline, listShown()]).toEqual(['off', ['wildfire', 'hillshade']]);
});
