/*
 * Checks the terrain engine against made-up tiles whose heights can be worked out by hand, so that
 * a wrong column, row or weight shows in the result. Tests that look up points build an engine of
 * their own and read its counters to see how tiles were fetched. The rest call the decoding,
 * blending and zoom functions directly.
 */
import { expect, test, vi } from 'vitest';
import { bilinearSample, decodeTerrariumTile } from './heights';
import { createTerrainEngine, terrainEngineZoom } from './terrain-engine';

const size = 4;

/** At zoom 1 the world is 8 pixels wide. Each height says where it is: 10 for each column, 1 for each row. */
const getTile = vi.fn(async (_zoom: number, x: number, y: number) =>
  Float32Array.from({ length: size * size }, (_, index) => {
    const [column, row] = [x * size + (index % size), y * size + Math.floor(index / size)];
    return column * 10 + row;
  }),
);
const makeEngine = (options = {}) => createTerrainEngine({ getTile, tileSize: size, maxZoom: 1, ...options });

test('a point is blended from the pixels around it, across the edges of tiles', async () => {
  const engine = makeEngine();
  // Between the columns 3 and 4 and the rows 3 and 4, where four tiles meet
  expect(await engine.sample(0, 0)).toBeCloseTo(38.5);
  // The corners 33, 43, 34 and 44 average 38.5, and each lies in a tile of its own.
  expect(getTile).toHaveBeenCalledTimes(4);
  // 22.5° is half a pixel here, so x comes to exactly 4 and only column 4 has weight: 43 and 44.
  // Its tiles are in the cache by now.
  expect(await engine.sample(0, 22.5)).toBeCloseTo(43.5);
  expect(engine.stats()).toMatchObject({ misses: 4, tileLoads: 4, hits: 4, resolved: 2, cachedTiles: 4 });
});

test('the ground goes on over the date line and ends where the map ends', async () => {
  const engine = makeEngine();
  const [west, east, beyond] = await engine.sampleMany([[0, -180], [0, 180], [85.06, 0], null]);
  expect(west).toBeCloseTo(38.5); // half of column 7, half of column 0
  expect(east).toBe(west);
  expect(beyond).toBeNull();
  expect(engine.stats()).toMatchObject({ samples: 3, resolved: 2 });
});

test.each([
  ['fails', async () => Promise.reject(new Error('gone'))],
  ['is too short', async () => new Float32Array(size)],
  ['is missing', async () => null],
])('a tile that %s is asked for once by all who need it, and again after a clear', async (_, answer) => {
  const source = vi.fn(answer);
  const engine = makeEngine({ getTile: source, maxZoom: 0 });
  expect(await Promise.all([engine.sample(10, 10), engine.sample(20, 10)])).toEqual([null, null]);
  expect(await engine.sample(10, 10)).toBeNull();
  expect(source).toHaveBeenCalledOnce();
  // The eight corners of the first two lookups share one tile: the first corner asks for it, the
  // others wait for that request and count as neither hit nor miss. The four hits are the third
  // lookup, which finds the failure remembered.
  expect(engine.stats()).toMatchObject({ misses: 1, tileFailures: 1, hits: 4 });
  engine.clear();
  await engine.sample(10, 10);
  expect(source).toHaveBeenCalledTimes(2);
});

test('an aborted list is not looked up', async () => {
  const engine = makeEngine();
  expect(await engine.sampleMany([[1, 1]], { signal: AbortSignal.abort() })).toEqual([null]);
  expect(engine.stats().samples).toBe(0);
});

test('unknown heights are left out of a blend', () => {
  const [unknown, low, high] = decodeTerrariumTile([0, 0, 0, 0, 128, 100, 128, 255, 130, 0, 0, 255, 0, 0, 0, 0], 2);
  expect([unknown, low, high]).toEqual([Number.NaN, 100.5, 512]);
  // The one known corner weighs just 0.1 × 0.1 = 0.01 but still gives its full height. With no
  // weight at all there is nothing to blend.
  expect(bilinearSample(null, null, null, 512, 0.1, 0.1)).toBeCloseTo(512);
  expect(bilinearSample(null, null, null, 512, 0, 0)).toBeNull();
});

test.each([
  [0, 30, 22],
  [14, 12, 14],
  [Number.NaN, 11.9, 11],
  [3, Number.NaN, 3],
])('with zooms from %s to %s the ground is read at %s', (minZoom, maxZoom, zoom) => {
  expect(terrainEngineZoom({ minZoom, maxZoom })).toBe(zoom);
});
