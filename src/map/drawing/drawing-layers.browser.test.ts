import { eventually } from '../../testing/eventually';
import '../renderer/renderer-worker';
import { type GeoJSONSource, Map as RendererMap, type StyleSpecification } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MapView } from '../map-view';
import {
  addStyleLayer,
  clearGlSource,
  drawGlLine,
  drawGlPoints,
  drawGlPolygon,
  removeGlOverlay,
  runWithIdleRetry,
} from './drawing-layers';
import { floors } from './floors';
import { createMapToolRegistry } from './map-tools';
import { createTopicBus } from './topic-bus';

const style: StyleSpecification = {
  version: 8,
  sources: {},
  layers: [{ id: 'ground', type: 'background', paint: { 'background-color': '#fff' } }],
};

let map: MapView;

beforeEach(async () => {
  const container = document.createElement('div');
  container.style.cssText = 'width:300px;height:200px';
  document.body.replaceChildren(container);
  map = new RendererMap({ container, style, fadeDuration: 0, attributionControl: false }) as unknown as MapView;
  await map.once('load');
});

afterEach(() => map.remove());

const ring: [number, number][] = [
  [0, 0],
  [0, 1],
  [1, 1],
  [0, 0],
];

const drawnKinds = async (id: string): Promise<string[]> => {
  const data = (await map.getSource<GeoJSONSource>(id)?.getData()) as GeoJSON.FeatureCollection;
  return data.features.map(({ geometry }) => geometry.type);
};

test('drawings lie above the map or below the layer asked for; too few points empty them and keep their layers', async () => {
  drawGlPoints(map, 'stops', [[1, 2], { lat: 3, lng: 4 }], '#f00');
  drawGlPolygon(map, 'area', ring, '#00f', { before: 'stops-pts' });
  drawGlLine(map, 'way', ring, '#0f0', { before: 'missing', dash: [1, 2] });
  drawGlLine(map, 'way', ring, '#000', { width: 7 });
  const layers = ['ground', 'area-fill', 'area-line', 'stops-pts', 'way-line'];
  expect(map.getLayersOrder()).toEqual(layers);
  expect(map.getPaintProperty('way-line', 'line-width')).toBe(7);
  expect(await drawnKinds('area')).toEqual(['Polygon', 'LineString']);
  expect(await drawnKinds('stops')).toEqual(['Point', 'Point']);

  drawGlPolygon(map, 'area', ring.slice(1), '#00f');
  drawGlLine(map, 'way', ring.slice(0, 1), '#000');
  expect([await drawnKinds('area'), await drawnKinds('way')]).toEqual([[], []]);
  expect(map.getLayersOrder()).toEqual(layers);

  removeGlOverlay(map, 'area', ['area-fill', 'area-line', 'gone']);
  expect(map.getSource('area')).toBeUndefined();
});

test('each drawing lies on its floor, whichever came first, and the newer one above others of that floor', () => {
  drawGlLine(map, 'frame', ring, '#000', { floor: floors.frames });
  drawGlLine(map, 'grid', ring, '#000', { floor: floors.ground + 1 });
  drawGlLine(map, 'plugin', ring, '#000');
  drawGlLine(map, 'drone', ring, '#000');
  addStyleLayer(map, { id: 'shade', type: 'background' }, floors.shade);
  expect(map.getLayersOrder()).toEqual(['ground', 'shade', 'plugin-line', 'drone-line', 'grid-line', 'frame-line']);
});

test('what the map refuses while a style loads is drawn at its next idle, the newest only and nothing that was ended', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  map.setStyle(style, { diff: false });
  drawGlLine(map, 'way', ring, '#000');
  drawGlPolygon(map, 'way', ring, '#000');
  drawGlLine(map, 'ended', ring, '#000');
  clearGlSource(map, 'ended');
  const update = vi.fn().mockImplementationOnce(() => {
    throw new Error('refused');
  });
  runWithIdleRetry(map, 'other', update);
  await eventually(() => expect(update).toHaveBeenCalledTimes(2));
  expect(await drawnKinds('way')).toEqual(['Polygon', 'LineString']);
  expect(map.getSource('ended')).toBeUndefined();
});

test('after a change of the basemap a tool is put back with its last data', async () => {
  const registry = createMapToolRegistry(map, createTopicBus());
  registry.register({
    id: 'uas',
    onActivate(context) {
      context.addSource('drone', { type: 'geojson', data: { type: 'FeatureCollection', features: [] } });
      context.addLayer({ id: 'drone-spot', type: 'circle', source: 'drone' });
    },
  });
  registry.activate('uas');
  map.getSource<GeoJSONSource>('drone')?.setData({ type: 'Point', coordinates: [1, 2] });
  map.setStyle(style, { diff: false });
  await map.once('style.load');
  expect(map.getLayer('drone-spot')).toBeUndefined();
  registry.restoreLayers();
  expect(await map.getSource<GeoJSONSource>('drone')?.getData()).toEqual({ type: 'Point', coordinates: [1, 2] });
  expect(map.getLayersOrder()).toEqual(['ground', 'drone-spot']);
});
