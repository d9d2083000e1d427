import '../../map/renderer/renderer-worker';
import { type GeoJSONSource, Map as RendererMap, type StyleSpecification } from 'maplibre-gl';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addStyleLayer } from '../../map/drawing/drawing-layers';
import { floors } from '../../map/drawing/floors';
import { transientLayers } from '../../map/map-hooks';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { paintAircraftIcon } from './aircraft-icons';
import { pluginLayers } from './plugin-layers';

const ground = { id: 'ground', type: 'background', paint: { 'background-color': '#fff' } } as const;
const style: StyleSpecification = { version: 8, sources: {}, layers: [ground] };
const shapeStyle = { colour: 'red', width: 4, fillOpacity: 1, size: 20 };

let map: MapView;

beforeEach(async () => {
  const container = document.createElement('div');
  container.style.cssText = 'width:200px;height:200px';
  document.body.replaceChildren(container);
  map = new RendererMap({
    container,
    style,
    center: [0, 0],
    zoom: 3,
    fadeDuration: 0,
    canvasContextAttributes: { preserveDrawingBuffer: true },
  }) as unknown as MapView;
  await map.once('load');
  setCurrentMap(map);
});
afterEach(() => map.remove());

/** The colour of the map's middle, moved by pixels. */
async function colourAt(x = 0, y = 0): Promise<number[]> {
  map.triggerRepaint();
  await map.once('idle');
  const canvas = new OffscreenCanvas(200, 200);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.drawImage(map.getCanvas(), 0, 0, 200, 200);
  return [...context.getImageData(100 + x, 100 + y, 1, 1).data.slice(0, 3)];
}

const point = { lat: 0, lon: 0, name: '', description: '', colour: '#00ff00', icon: '' };

test('points and aircraft have their colour, and new ones take their place in the same layers', async () => {
  const addLayer = vi.spyOn(map, 'addLayer');
  pluginLayers.showPoints('a', [point]);
  expect(await colourAt()).toEqual([0, 255, 0]);
  const added = addLayer.mock.calls.length;
  pluginLayers.showPoints('a', [{ ...point, colour: 'none', icon: 'UAV', course: 45 }]);
  expect(await colourAt()).toEqual([239, 68, 68]);
  expect(map.hasImage('qp-icon-drone')).toBe(true);
  pluginLayers.showPoints('a', [{ ...point, icon: 'star' }]); // no aircraft
  expect(await colourAt()).toEqual([0, 255, 0]);
  expect(addLayer).toHaveBeenCalledTimes(added);
});

test('shapes take the colour of their feature, lie below map items, and go when they are removed', async () => {
  const ring = [
    [-9, -9],
    [-9, 9],
    [9, 9],
    [9, -9],
    [-9, -9],
  ];
  const feature = (properties: object) => ({
    type: 'Feature',
    geometry: { type: 'Polygon', coordinates: [ring] },
    properties,
  });
  addStyleLayer(map, { ...ground, id: 'items', layout: { visibility: 'none' } }, floors.shapes);
  pluginLayers.showGeoJSON('a', feature({ stroke: '#0000ff' }), shapeStyle);
  expect(await colourAt()).toEqual([0, 0, 255]);
  pluginLayers.showGeoJSON('a', feature({ color: 'no colour' }), shapeStyle);
  expect(await colourAt()).toEqual([249, 115, 22]);
  expect(map.getLayersOrder().at(-1)).toBe('items');
  pluginLayers.showLines(
    'a',
    [
      {
        name: '',
        points: [
          [0, -5],
          [0, 5],
        ],
      },
    ],
    { colour: '#00ff00', width: 6 },
  );
  expect([await colourAt(), await colourAt(0, 20)]).toEqual([
    [0, 255, 0],
    [255, 255, 255],
  ]);
  pluginLayers.removeLayer('a');
  expect(map.getLayersOrder()).toEqual(['ground', 'items']);
});

test('all is there again after a change of the basemap, the tiles too', async () => {
  pluginLayers.showTiles('t', 'data:,{z}/{x}/{y}', 5, 0.5);
  pluginLayers.showTiles('t', 'data:,new/{z}/{x}/{y}', 5, 1);
  pluginLayers.showPoints('a', [{ ...point, icon: 'jet' }]);
  const layers = map.getLayersOrder();
  expect(layers).toHaveLength(5);
  map.setStyle({ ...style, layers: [{ ...ground, id: 'other' }] }, { diff: false });
  await map.once('style.load');
  expect(map.getLayersOrder()).toEqual(['other']);
  transientLayers.tell();
  expect(map.getLayersOrder()).toEqual(['other', ...layers.slice(1)]);
  expect(map.getSource<GeoJSONSource>('qp-1')?.serialize()).toMatchObject({ tiles: ['data:,new/{z}/{x}/{y}'] });
  expect(await colourAt(0, -4)).toEqual([0, 255, 0]);
});

test.each(['jet', 'plane', 'helicopter', 'drone'])('a %s is painted within its square', (icon) => {
  const { data, width } = paintAircraftIcon(icon, 32) as ImageData;
  const filled = [...data].filter((value, index) => index % 4 === 3 && value > 128).length;
  expect(filled).toBeGreaterThan(width * 4);
  expect(filled).toBeLessThan(width * 20);
});
