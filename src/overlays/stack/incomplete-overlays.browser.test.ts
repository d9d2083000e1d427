import { addProtocol } from 'maplibre-gl';
import { expect, test } from 'vitest';
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { switchOverlay } from '../../map/overlays/overlay-switch';
import { noteFailedTile } from '../../map/renderer/failed-tiles';
import legendMarkup from '../../terrain/shading/map-legend.html?raw';
import { eventually } from '../../testing/eventually';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { initOverlayLayers } from '../overlay-layers';
import { followIncompleteOverlays } from './incomplete-overlays';
import './refresh-layers-panel';

test('overlays that are on and lack something in view are named on the map until they are whole', async () => {
  document.body.insertAdjacentHTML('beforeend', legendMarkup);
  const note = () => document.getElementById('mapLegendNote')?.textContent?.trim();
  const map = await showSmallMap();
  map.on('error', noteFailedTile);
  addProtocol('partial', async ({ url }) => {
    const isMissing = url.includes('radar');
    const isNone = url.includes('sea'); // there is no such tile: nothing is missing
    if (isMissing || isNone) throw Object.assign(new Error('no image'), { status: isNone ? 404 : 503 });
    return { data: new ArrayBuffer(0) };
  });
  Object.assign(services, { iowaMesonet: 'partial://radar', openSeaMap: 'partial://sea', fema: 'partial://floods' });
  initOverlayLayers();
  followIncompleteOverlays();
  for (const key of ['nexradRadar', 'openseamap', 'femaFlood']) overlayLayers.get(key)?.addTo(map);
  settings.overlayState.wildfire = { on: true }; // it left the map with the network
  await eventually(() =>
    expect(note()).toBe('Not fully shown here: Weather radar (NEXRAD), Flood zones (FEMA), Active wildfires (NIFC)'),
  );

  switchOverlay('wildfire', false); // nothing changes on the map
  expect(note()).toBe('Not fully shown here: Weather radar (NEXRAD), Flood zones (FEMA)');
  overlayLayers.get('nexradRadar')?.remove();
  map.jumpTo({ zoom: 14 });
  await eventually(() => expect(document.getElementById('mapLegend')?.hidden).toBe(true));
  removeSmallMap();
});
