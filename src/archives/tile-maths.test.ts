/*
 * Checks tile numbering, download plans and tile counts against each other and against the
 * `pmtiles` library. The areas `alps` and `world` are shared, and single tests override some of
 * their edges.
 */
import { tileIdToZxy } from 'pmtiles';
import { expect, test } from 'vitest';
import { countTiles, hilbertTileId, planTiles } from './tile-maths';

test('tiles are numbered zoom by zoom along a Hilbert curve, up to zoom 26', () => {
  expect(hilbertTileId(0, 0, 0)).toBe(0);
  expect([hilbertTileId(1, 0, 0), hilbertTileId(1, 0, 1), hilbertTileId(1, 1, 1), hilbertTileId(1, 1, 0)]).toEqual([
    1, 2, 3, 4,
  ]);
  const tiles: [number, number, number][] = [
    [2, 3, 0],
    [14, 8579, 5741],
    [26, 2 ** 26 - 1, 12_345_678],
  ];
  // Decoding with the library must give back the same tile, even in the last column of zoom 26.
  for (const tile of tiles) expect(tileIdToZxy(hilbertTileId(...tile))).toEqual(tile);
  expect(() => hilbertTileId(27, 0, 0)).toThrow('zoom > 26');
  expect(() => hilbertTileId(2, 4, 1)).toThrow('xy out of range z=2 x=4 y=1');
  expect(() => hilbertTileId(2, 0, -1)).toThrow('xy out of range z=2 x=0 y=-1');
});

const alps = { minLat: 45.8, minLon: 6.6, maxLat: 46.4, maxLon: 7.9, minZoom: 0, maxZoom: 11 };
const world = { minLat: -90, minLon: -180, maxLat: 90, maxLon: 180, minZoom: 1, maxZoom: 1 };
const urlTemplate = 'https://{s}.tiles.example/{z}/{x}/{y}{r}.png';

test('a plan goes by zoom, column and row, and stays within the grid', () => {
  const plan = planTiles({ ...world, urlTemplate });
  // The subdomain is 'abc'[(x + y) % 3], so 0/1 and 1/0 both get b, and 1/1 gets c.
  expect(plan.map(({ url }) => url)).toEqual([
    'https://a.tiles.example/1/0/0.png',
    'https://b.tiles.example/1/0/1.png',
    'https://b.tiles.example/1/1/0.png',
    'https://c.tiles.example/1/1/1.png',
  ]);
  expect(plan[1]).toMatchObject({ z: 1, x: 0, y: 1 });
  // West edge 8 lies beyond east edge 7.9, which gives an empty plan, not one that wraps around
  // the globe.
  expect(planTiles({ ...alps, minLon: 8, urlTemplate })).toEqual([]);
});

test('a service that draws its tiles is asked for the box of each, in metres', () => {
  // Starting at 1° north and east leaves only tile 1/1/0, whose box runs from the grid's centre to
  // its north-east corner.
  const plan = planTiles({
    ...world,
    minLat: 1,
    minLon: 1,
    urlTemplate: 'https://a/export?bbox={bbox-epsg-3857}&f=image',
  });
  expect(plan.map(({ url }) => url)).toEqual([
    'https://a/export?bbox=0,0,20037508.342789244,20037508.342789244&f=image',
  ]);
});

test('the count of an area is the length of its plan', () => {
  expect(countTiles(alps)).toBe(planTiles({ ...alps, urlTemplate }).length);
  // Longitude 180 falls in column 2, beyond the grid, so 3 columns are clamped to 2.
  expect(countTiles(world)).toBe(4);
});
