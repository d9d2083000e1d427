import { addProtocol } from 'maplibre-gl';
import { afterEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { eventually } from '../../testing/eventually';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import type { MapView } from '../map-view';
import { changeBaseLayer } from '../picker/basemap-switch';
import { noteFailedTile, retryFailedTiles } from './failed-tiles';

afterEach(removeSmallMap);

type TileManagers = { style: { tileManagers: Record<string, { getRenderableIds(): string[] }> } };
const countDrawnTiles = (map: MapView) =>
  (map as unknown as TileManagers).style.tileManagers.baseRaster.getRenderableIds().length;

test('asking again for failed tiles never takes those from the map that had arrived', async () => {
  const map = await showSmallMap();
  const canvas = new OffscreenCanvas(8, 8);
  canvas.getContext('2d');
  const picture = await (await canvas.convertToBlob()).arrayBuffer();
  let answers = 2;
  addProtocol('test-flaky', async () => {
    if (answers-- > 0) return { data: picture.slice(0) };
    throw new Error('no network');
  });
  services.openTopoMap = 'test-flaky://tiles';
  map.on('error', noteFailedTile);
  vi.spyOn(console, 'error').mockImplementation(() => {});

  await changeBaseLayer('topo');
  await map.once('idle');
  expect(countDrawnTiles(map)).toBe(2);
  retryFailedTiles();
  await map.once('idle');
  expect(countDrawnTiles(map)).toBe(2);

  answers = Number.POSITIVE_INFINITY;
  retryFailedTiles();
  await map.once('idle');
  expect(countDrawnTiles(map)).toBeGreaterThan(2);
});

test('a vector tile that failed is complete once it has been asked for again', async () => {
  const map = await showSmallMap();
  let hasNetwork = false;
  addProtocol('test-lines', async () => {
    if (!hasNetwork) throw new Error('no network');
    return { data: new ArrayBuffer(0) };
  });
  map.on('error', noteFailedTile);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  map.addSource('lines', { type: 'vector', tiles: ['test-lines://{z}/{x}/{y}'] });
  map.addLayer({ id: 'lines', type: 'line', source: 'lines', 'source-layer': 'lines' });
  await map.once('error');
  await map.once('idle');
  hasNetwork = true;
  retryFailedTiles();
  await map.once('idle');
  expect(map.isSourceLoaded('lines')).toBe(true);
});

test('a source whose description did not arrive is asked for again', async () => {
  const map = await showSmallMap();
  let hasNetwork = false;
  addProtocol('test-description', async () => {
    if (!hasNetwork) throw new Error('no network');
    return { data: { tilejson: '3.0.0', tiles: ['test-tiles://tiles/{z}/{x}/{y}'] } };
  });
  map.on('error', noteFailedTile);
  map.addSource('described', { type: 'vector', url: 'test-description://tiles' });
  await map.once('error');
  hasNetwork = true;
  retryFailedTiles();
  await eventually(() => expect(map.getSource('described')).toHaveProperty('tiles', [expect.any(String)]));
});
