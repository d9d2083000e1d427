import { expect, test, vi } from 'vitest';
import { planSavedTiles, saveTiles, viewZooms, zoomsBetween } from './saved-tiles';

test.each([
  [12, 19, [...zoomsBetween(1, 9), 11, 12, 13]],
  [5, 19, zoomsBetween(1, 10)],
  [9, 19, zoomsBetween(1, 10)],
  [17, 16, [...zoomsBetween(1, 9), 16]],
  [12, 7, [...zoomsBetween(1, 7), 7]],
])('a view at zoom %i of a layer up to %i is saved at %j', (zoom, maxZoom, zooms) => {
  expect(viewZooms(zoom, maxZoom)).toEqual(zooms);
});

test('each tile that the map would ask for is in the plan once', () => {
  const bounds = { minLon: -10, maxLon: 10, minLat: 1, maxLat: 2 };
  const source = { name: 'A', url: 'https://{s}.a/{z}/{x}/{y}{r}', maxZoom: 2, shift: 1 };
  expect(planSavedTiles([source, source], bounds, () => [0, 1, 2])).toEqual([
    'https://a.a/1/0/0',
    'https://b.a/1/1/0',
    'https://c.a/2/1/1',
    'https://a.a/2/2/1',
  ]);
});

test('the box of a tile is written to the last digit as the renderer writes it', () => {
  const bounds = { minLon: 2.2137, maxLon: 2.2137, minLat: 47.186, maxLat: 47.186 };
  const source = { name: 'A', url: '{bbox-epsg-3857}', maxZoom: 15, shift: 1 };
  expect(planSavedTiles([source], bounds, () => [14])).toContain(
    '245821.48296512663,5971872.145864252,247044.4754176885,5973095.138316814',
  );
});

test('where the browser doesn’t answer for its tiles, all of them count as failed', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('caches', { open: async () => ({ match: () => new Promise(() => {}) }) });
  const result = saveTiles(['a', 'b'], 1, () => true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await result).toEqual({ total: 2, saved: 0, errors: 2 });
});
