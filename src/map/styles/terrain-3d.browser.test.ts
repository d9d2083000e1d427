import { Map as RendererMap, type StyleSpecification, setWorkerUrl } from 'maplibre-gl';
import workerUrl from 'maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url';
import { expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { type MapView, setCurrentMap } from '../map-view';
import { enableTerrain3d } from './terrain-3d';

const style: StyleSpecification = {
  version: 8,
  sources: { openmaptiles: { type: 'vector', tiles: ['data:,'] } },
  layers: [
    { id: 'land', type: 'background' },
    { id: 'names', type: 'symbol', source: 'openmaptiles', 'source-layer': 'place' },
  ],
};

test('relief is switched on and buildings stand below the labels, once', async () => {
  setWorkerUrl(workerUrl);
  services.elevationTiles = 'data:application/json,{"tiles":["data:,"],"encoding":"terrarium"}';
  const warn = vi.spyOn(console, 'warn');
  document.body.innerHTML = '<div id="view" style="width:100px;height:80px"></div>';
  const renderer = new RendererMap({ container: 'view', style, fadeDuration: 0, attributionControl: false });
  renderer.on('error', () => {}); // the tiles are empty
  await renderer.once('style.load');
  setCurrentMap(Object.assign(renderer, { _nativeAddLayer: renderer.addLayer }) as unknown as MapView);

  enableTerrain3d();
  enableTerrain3d();

  expect(warn).not.toHaveBeenCalled();
  expect(renderer.getTerrain()).toMatchObject({ source: 'terrainDEM', exaggeration: 1.2 });
  expect(renderer.getStyle().layers.map(({ id }) => id)).toEqual(['land', 'ofm-3d-buildings', 'names']);
  renderer.remove();
});
