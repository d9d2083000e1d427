import { expect, test } from 'vitest';
import type { MbtilesContents } from './database-worker';
import { describeMbtiles, type MbtilesDescription } from './mbtiles-metadata';

const world = { minLon: -180, minLat: -85.0511, maxLon: 180, maxLat: 85.0511 };

const describe = (values: Record<string, string | null>, contents: Partial<MbtilesContents> = {}) =>
  describeMbtiles({
    metadata: Object.entries(values),
    rowCount: 1,
    minZoom: 3,
    maxZoom: 9,
    extent: [268, 268, 330, 331],
    isGzipped: false,
    ...contents,
  });

test.each<[values: Record<string, string | null>, expected: Partial<MbtilesDescription>]>([
  [{}, { name: '', attribution: '', format: '', tileType: 2, bounds: world, minZoom: 3, maxZoom: 9 }],
  [{ format: 'JPG' }, { format: 'jpg', tileType: 3 }],
  [{ format: 'jpeg' }, { tileType: 3 }],
  [{ format: 'webp' }, { tileType: 4 }],
  [{ format: 'avif' }, { tileType: 5 }],
  [{ format: 'mvt' }, { tileType: 1 }],
  [{ format: 'constructor' }, { format: 'constructor', tileType: 2 }],
  [{ bounds: '5.5, 45,12,48' }, { bounds: { minLon: 5.5, minLat: 45, maxLon: 12, maxLat: 48 } }],
  [{ bounds: '5,45,12' }, { bounds: world }],
  [{ bounds: '5,45,12,north' }, { bounds: world }],
  [{ bounds: '5,45,12,' }, { bounds: world }],
  [{ bounds: '0,0,0,0' }, { bounds: world }],
  [{ bounds: '556597,5621521,1335833,6106854' }, { bounds: world }],
  [
    { minzoom: '4', maxzoom: 'high' },
    { minZoom: 4, maxZoom: 9 },
  ],
  [
    { minzoom: '0', maxzoom: '14' },
    { minZoom: 3, maxZoom: 9 },
  ],
  [
    { name: null, json: '{"vector_layers":[{"id":"water"}]}' },
    { name: '', vectorLayers: [{ id: 'water' }] },
  ],
  [{ json: '{"vector_layers":' }, { vectorLayers: null }],
  [{ json: 'null' }, { vectorLayers: null }],
])('the metadata %j is read as %j', (values, expected) => {
  expect(describe(values)).toMatchObject(expected);
});

test('zooms that neither the metadata nor the tiles give are 0 to 14', () => {
  expect(describe({}, { minZoom: null, maxZoom: null })).toMatchObject({ minZoom: 0, maxZoom: 14 });
});

test('only vector tiles count as compressed', () => {
  expect(describe({ format: 'pbf' }, { isGzipped: true }).tileCompression).toBe(2);
  expect(describe({ format: 'png' }, { isGzipped: true }).tileCompression).toBe(1);
});
