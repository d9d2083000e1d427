/*
 * Checks what `drawItem` makes of an item, without a map: the source, the shapes and the
 * properties, or null for what must not be drawn. The items start as a visible marker that has no
 * place, and the tests add only the fields that matter to them. Shapes across the date line and
 * values too large to draw have tests of their own.
 */
import { expect, test } from 'vitest';
import type { MapObject } from '../store/map-object';
import { drawItem } from './item-features';

const makeItem = (fields: Partial<MapObject>): MapObject => ({
  id: 7,
  type: 'marker',
  name: 'Hut',
  visible: true,
  createdAt: 1,
  updatedAt: 1,
  ...fields,
});

const latlng = { lat: 46, lng: 8 };
const [a, b, c] = [latlng, { lat: 46, lng: 9 }, { lat: 47, lng: 9 }];
const photo = `data:image/png;base64,${btoa('photo')}`;

// Each row holds a name, the fields, the source, the shapes of all features and some properties of
// the first. The photo's scale is its size times that of photo pins: 2 × 1.35 = 2.7. A range that
// names no rings still gets three.
test.each<[string, Partial<MapObject>, string, string, object]>([
  ['a marker', { latlng }, 'markers3d', 'Point', { id: '7', pinImg: 'pin-pt_dot_c_ef4444', pt: 1, iconScale: 1 }],
  [
    'a clue',
    { type: 'clue', latlng },
    'markers3d',
    'Point',
    { color: '#fbbf24', isClue: 1, pinImg: 'pin-alert', pt: 0 },
  ],
  ['a photo', { latlng, photo, iconSize: 2 }, 'markers3d', 'Point', { pt: 0, iconScale: 2.7 }],
  ['a track', { type: 'track', latlngs: [a, b] }, 'lines3d', 'LineString', { color: '#ef4444', dashed: 0 }],
  ['a bearing line', { type: 'bearing', latlng, latlngs: [a, b] }, 'lines3d', 'LineString', { dashed: 1 }],
  ['an area', { type: 'polygon', latlngs: [a, b, c] }, 'polys3d', 'Polygon', { color: '#f97316', fillOpacity: 0.25 }],
  ['a highlight', { type: 'highlight', latlngs: [a, b, c] }, 'polys3d', 'Polygon', { fillOpacity: 0.32 }],
  ['a circle', { type: 'circle', latlng, radius: 100 }, 'polys3d', 'Polygon', { color: '#f97316' }],
  ['range rings', { type: 'range', latlng }, 'polys3d', 'Polygon,Polygon,Polygon', { fillOpacity: 0.05, rangeRing: 1 }],
  ['a sector', { type: 'sector', latlng, b1: 0, b2: 90, outer: 500 }, 'polys3d', 'Polygon', { fillOpacity: 0.2 }],
])('%s is drawn in its layers', (_, fields, source, shapes, properties) => {
  const drawing = drawItem(makeItem(fields));
  expect(drawing?.source).toBe(source);
  expect(drawing?.features.map(({ geometry }) => geometry.type).join()).toBe(shapes);
  expect(drawing?.features[0].properties).toMatchObject(properties);
});

// The area of two points closes to a ring of three positions, and a ring needs four. `constructor`
// is a name that plain objects inherit, so a careless lookup of kinds would find something.
test.each<[string, Partial<MapObject>]>([
  ['switched off', { latlng, visible: false }],
  ['hidden', { latlng, hidden: true }],
  ['being moved', { latlng, _moving: true }],
  ['beyond a pole', { latlng: { lat: 91, lng: 0 } }],
  ['without a longitude', { latlng: { lat: 46, lng: Number.NaN } }],
  ['a line of one point', { type: 'line', latlngs: [a] }],
  ['an area of two points', { type: 'polygon', latlngs: [a, b] }],
  ['a circle without a radius', { type: 'circle', latlng }],
  ['of an unknown kind', { type: 'constructor', latlng, latlngs: [a, b, c] }],
])('an item is not drawn that is %s', (_, fields) => {
  expect(drawItem(makeItem(fields))).toBeNull();
});

test('a shape across the date line is drawn in one piece', () => {
  // The index serves as latitude. -179 lies 358 degrees from 179, which rounds to one turn, so it
  // becomes 181, and -178 follows as 182.
  const latlngs = [179, -179, -178].map((lng, lat) => ({ lat, lng }));
  const drawing = drawItem(makeItem({ type: 'polygon', latlngs }));
  expect(drawing?.features[0].geometry).toMatchObject({
    coordinates: [
      [
        [179, 0],
        [181, 1],
        [182, 2],
        [179, 0],
      ],
    ],
  });
});

test('what others send can neither overload the map nor leave it', () => {
  const rings = drawItem(makeItem({ type: 'range', latlng: { lat: 89.9, lng: 170 }, rings: 1e9, spacing: 1e5 }));
  expect(rings?.features).toHaveLength(64);
  const positions = rings?.features.flatMap(({ geometry }) =>
    geometry.type === 'Polygon' ? geometry.coordinates[0] : [],
  );
  // Around a centre at 170, longitudes may run from -10 to 350, so a ring this near the pole can't
  // reach around the world.
  expect(positions?.every(([lng, lat]) => Math.abs(lat) <= 90 && Math.abs(lng - 170) <= 180)).toBe(true);
  expect(drawItem(makeItem({ latlng, iconSize: 1e300 }))?.features[0].properties.iconScale).toBe(10);
});
