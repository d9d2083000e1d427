import { addProtocol } from 'maplibre-gl';
import { expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { createTileLayer } from '../../map/basemaps/layer-objects';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { eventually } from '../../testing/eventually';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { initOverlayLayers } from '../overlay-layers';
import { applyConnectivityChange, followClock } from './live-overlays';

/** It draws nothing. */
const bareMap = { getLayersOrder: () => [], getSource: () => undefined, getZoom: () => 10 } as unknown as MapView;

test('live overlays leave the map with the network, which is said once, and come back if they are still switched on', () => {
  setCurrentMap(bareMap);
  for (const key of ['smoke', 'wildfire', 'hillshade']) {
    const layer = createTileLayer('');
    layer.addTo(bareMap);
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

test('live overlays that the start left out come when the network was back before anyone listened', () => {
  setCurrentMap(bareMap);
  const layer = createTileLayer('');
  overlayLayers.set('nexradRadar', layer);
  settings.overlayState.nexradRadar = { on: true };
  applyConnectivityChange();
  expect(layer._onMap).toBe(true);
});

test('where a part of the rain radar is missing, the user hears of it, also after a move', async () => {
  const map = await showSmallMap();
  let isBroken = (_: string) => false;
  addProtocol('radar', async ({ url }) => {
    if (isBroken(url)) throw new Error('no image');
    return { data: new ArrayBuffer(0) };
  });
  services.iowaMesonet = 'radar://tiles';
  initOverlayLayers();
  followClock();
  overlayLayers.get('nexradRadar')?.addTo(map);
  await map.once('idle');
  isBroken = (url) => Number(url.match(/(\d+)\/\d+\.png/)?.[1]) % 2 === 0;
  map.jumpTo({ center: [12, 46.5] });
  await eventually(() =>
    expect(document.getElementById('qStatusBanner')?.textContent).toBe(
      'A part of Weather radar (NEXRAD) is missing here: it could not be loaded',
    ),
  );
  removeSmallMap();
});

test('a rain radar whose service fails at a renewal says so, once until there are images again', async () => {
  const map = await showSmallMap();
  let isBroken = false;
  addProtocol('radar', async () => {
    if (isBroken) throw new Error('no image');
    return { data: new ArrayBuffer(0) };
  });
  services.iowaMesonet = 'radar://tiles';
  initOverlayLayers();
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  followClock();
  overlayLayers.get('nexradRadar')?.addTo(map);
  await map.once('idle');
  const said: boolean[] = [];
  for (isBroken of [false, true, true, false, true]) {
    document.getElementById('qStatusBanner')?.remove();
    vi.advanceTimersByTime(300_000);
    await map.once('idle');
    said.push(
      document.getElementById('qStatusBanner')?.textContent?.startsWith('Weather radar (NEXRAD) could not') === true,
    );
  }
  expect(said).toEqual([false, true, false, false, true]);
  vi.useRealTimers();
  removeSmallMap();
});

test('the rain radar gets new images every five minutes while the page is seen, and right when it is seen again', async () => {
  const map = await showSmallMap();
  services.iowaMesonet = 'test-tiles://tiles';
  initOverlayLayers();
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: 3_600_000 });
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  followClock();
  overlayLayers.get('nexradRadar')?.addTo(map);
  const imagesFrom = () =>
    Number(String(map.getSource('gl-ov-nexradRadar')?.serialize().tiles).split('time=')[1]) / 60_000;
  const seen = [imagesFrom()];
  for (const isHidden of [false, true, true]) {
    hidden.mockReturnValue(isHidden);
    vi.advanceTimersByTime(300_000);
    seen.push(imagesFrom());
  }
  hidden.mockReturnValue(false);
  document.dispatchEvent(new Event('visibilitychange'));
  expect([...seen, imagesFrom()]).toEqual([60, 65, 65, 65, 75]);
  vi.useRealTimers();
  removeSmallMap();
});
