/** The page's map for tests, small so that it draws fast. Its raster tiles are empty, and none is fetched. */
import { validateStyleMin } from '@maplibre/maplibre-gl-style-spec';
import { addProtocol } from 'maplibre-gl';
import { expect } from 'vitest';
import { services } from '../core/services';
import { wait } from '../core/timing';
import { initBaseLayers } from '../map/basemaps/layer-catalogue';
import { currentMap, type MapView } from '../map/map-view';
import { makeBaseCurrent } from '../map/picker/basemap-switch';
import { createMapView } from '../map/start/map-creation';

/** What the map needs on the page and in the catalogue. */
export function prepareSmallMap(): void {
  const container = Object.assign(document.createElement('div'), { id: 'map3d' });
  container.style.cssText = 'position:fixed;inset:0 auto auto 0;width:300px;height:200px';
  document.body.append(container);
  addProtocol('test-tiles', async () => ({ data: new ArrayBuffer(0) }));
  for (const name of ['openStreetMap', 'openTopoMap'] as const) services[name] = 'test-tiles://tiles';
  initBaseLayers();
}

/** Shows the basemap `osm`. From then on, nothing but the test moves the map. */
export async function showSmallMap(): Promise<MapView> {
  prepareSmallMap();
  makeBaseCurrent('osm');
  createMapView([46.5, 8], 10);
  const map = currentMap() as MapView;
  await Promise.all([map.once('load'), map.once('resize')]); // a new map measures itself once more
  await wait(0); // the app completes the map
  return map;
}

/** The renderer would check the app's own layers only if it were asked to: `addCheckedLayer`. */
export function removeSmallMap(): void {
  const style = currentMap()?.getStyle();
  currentMap()?.remove();
  document.getElementById('map3d')?.remove();
  if (style) expect(validateStyleMin(style)).toEqual([]);
}
