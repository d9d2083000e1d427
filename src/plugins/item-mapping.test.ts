import { expect, test } from 'vitest';
import type { MapObject } from '../objects/store/map-object';
import { countGeoJsonFeatures, fromPluginItem, itemKindOf, toPluginItem } from './item-mapping';

const now = 1_700_000_000_000;
const item = (fields: Partial<MapObject>): MapObject => ({
  id: 7,
  type: 'marker',
  name: 'Camp',
  visible: true,
  createdAt: 1,
  updatedAt: 2,
  latlng: { lat: 45, lng: 7 },
  ...fields,
});
const line = (length: number) => Array.from({ length }, (_, index) => ({ lat: 45, lng: index / 1e6 }));
const make = (input: unknown) => fromPluginItem(input, null, 'n1', now);

test.each([
  ['marker', null, 'point'],
  ['circle', null, 'circle'],
  ['track', line(5), 'line'],
  ['line', line(5), 'line'],
  ['assignment', line(2), 'area'],
  ['constructor', line(3), 'area'],
  ['other', line(2), 'line'],
] as const)('an item of the type %s is a %3$s', (type, latlngs, kind) => {
  expect(itemKindOf(item({ type, latlngs }))).toBe(kind);
});

test('plugins see the geometry and the known fields of an item', () => {
  expect(toPluginItem(item({ type: 'circle', radius: 50, color: '#00FF00', pinIcon: 'camp' }))).toEqual({
    id: '7',
    kind: 'circle',
    type: 'circle',
    name: 'Camp',
    notes: '',
    colour: '#00FF00',
    symbol: 'camp',
    lat: 45,
    lon: 7,
    radius: 50,
    updatedAt: 2,
  });
  const sar = { Status: 'Assigned', Team: null, Other: 'x' } as object;
  const clue = { time: null };
  expect(toPluginItem(item({ type: 'track', latlng: null, latlngs: line(2), sar, clue }))).toMatchObject({
    kind: 'line',
    points: [
      [45, 0],
      [45, 0.000001],
    ],
    fields: { sar: { Status: 'Assigned' } },
  });
});

test('a new item is completed', () => {
  expect(make({ lat: 45, lon: 7 })).toEqual({
    id: 'n1',
    type: 'marker',
    name: '',
    color: '#EF4444',
    pinIcon: 'pt_dot',
    latlng: { lat: 45, lng: 7 },
    createdAt: now,
    updatedAt: now,
  });
  const points = [[45, 7], { lat: 46, lng: 7 }, { lat: 46, lon: 8 }];
  const places = [45, 46, 46].map((lat, index) => ({ lat, lng: [7, 7, 8][index] }));
  expect(make({ points })).toMatchObject({ type: 'line', latlngs: places });
  expect(make({ kind: 'area', points })).toMatchObject({ type: 'polygon', latlngs: places });
});

test('a patch leaves all else as it is: the type, the geometry, the look, the folder', () => {
  const area = item({ type: 'assignment-area', latlng: null, latlngs: line(4), folderId: 3, color: null });
  expect(fromPluginItem({ name: 'B' }, area, 7, now)).toEqual({
    ...area,
    name: 'B',
    latlng: undefined,
    updatedAt: now,
  });
  const clue = item({ type: 'clue', pinIcon: null });
  expect(fromPluginItem({ notes: 'x' }, clue, 7, now)).toMatchObject({ type: 'clue', pinIcon: null, desc: 'x' });
  const circle = item({ type: 'circle', radius: 9 });
  expect(fromPluginItem({ radius: 50 }, circle, 7, now)).toMatchObject({ radius: 50, latlng: circle.latlng });
});

test('another kind drops the old geometry', () => {
  const changed = fromPluginItem(
    {
      kind: 'line',
      points: [
        [1, 2],
        [3, 4],
      ],
    },
    item({ pinIcon: 'camp' }),
    7,
    now,
  );
  expect(changed).toMatchObject({ type: 'line', name: 'Camp' });
  expect(changed).not.toHaveProperty('latlng');
  expect(() => fromPluginItem({ kind: 'circle' }, item({}), 7, now)).toThrow('a circle needs a radius in metres');
});

test('field blocks are changed field by field', () => {
  const old = item({ sar: { Status: 'Assigned', Team: '3' }, clue: { time: 'noon' } });
  const change = (fields: unknown) => fromPluginItem({ fields }, old, 7, now);
  expect(change({ sar: { Team: null, TeamSize: 4 } }).sar).toEqual({ Status: 'Assigned', TeamSize: 4 });
  expect(change({ sar: null, clue: { time: null } })).not.toHaveProperty('sar');
  expect(change({ clue: { time: null } })).not.toHaveProperty('clue');
  expect(old.sar).toEqual({ Status: 'Assigned', Team: '3' });
});

const place = { lat: 1, lon: 2 };
const range = 'a point needs lat and lon in range';
test.each([
  [[], 'an item must be an object'],
  [{ kind: 'constructor' }, 'kind must be point, line, area or circle'],
  [{ ...place, name: 'ä'.repeat(101) }, 'name must be text of at most 200 characters'],
  [{ ...place, notes: 7 }, 'notes must be text of at most 20000 characters'],
  [{ ...place, colour: 'red' }, 'colour must look like #RRGGBB'],
  [{ ...place, symbol: 'x'.repeat(65) }, 'symbol must be a symbol name'],
  [{}, range],
  [{ lat: 91, lon: 0 }, range],
  [{ lat: '1', lon: 0 }, range],
  [{ ...place, kind: 'circle', radius: 0 }, 'radius must be a number of metres above 0'],
  [{ ...place, kind: 'circle' }, 'a circle needs a radius in metres'],
  [{ kind: 'line' }, 'a line or area needs points: [[lat, lon], ...]'],
  [
    {
      points: [
        [1, 2],
        [100, 2],
      ],
    },
    'every point must be [lat, lon] in range',
  ],
  [{ points: [[1, 2]] }, 'a line needs at least 2 points'],
  [{ points: Array(100_001).fill([1, 2]) }, 'a line needs at least 2 points'],
  [
    {
      kind: 'area',
      points: [
        [1, 2],
        [3, 4],
      ],
    },
    'an area needs at least 3 points',
  ],
  [{ ...place, fields: 7 }, 'fields must be an object of sar and clue blocks'],
  [{ ...place, fields: { constructor: {} } }, 'fields.constructor is not a field block; use sar or clue'],
  [{ ...place, fields: { sar: 'x' } }, 'fields.sar must be an object'],
  [{ ...place, fields: { sar: { F: 1 } } }, 'fields.sar.F is not a known field'],
  [
    { ...place, fields: { sar: { Team: {} } } },
    'fields.sar.Team must be text of at most 500 characters, a number or null',
  ],
])('%.60j is refused', (input, message) => {
  expect(() => make(input)).toThrow(message);
});

test('the features of a GeoJSON document are counted', () => {
  const geometry = (type: string, coordinates: unknown) => ({ type: 'Feature', geometry: { type, coordinates } });
  const features = [
    geometry('MultiLineString', [[], [], []]),
    geometry('MultiPolygon', [[], []]),
    geometry('Point', ['x', 1]),
    { type: 'GeometryCollection', geometries: [{ type: 'MultiPoint', coordinates: [[1, 2], [], [3, 4]] }] },
    null,
  ];
  expect(countGeoJsonFeatures({ type: 'FeatureCollection', features })).toEqual({ points: 2, lines: 1, areas: 2 });
});
