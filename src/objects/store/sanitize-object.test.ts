/*
 * Feeds single records to the sanitizer and checks what is refused, what is repaired field by
 * field and what passes unchanged. Most cases go through `clean`, which adds a valid id, type and
 * place, so that only the field in question decides.
 */
import { expect, test } from 'vitest';
import { sanitizeMapObject } from './sanitize-object';

const place = { lat: 46, lng: 8 };
const clean = (fields: object) => sanitizeMapObject({ id: 'a', type: 'marker', latlng: place, ...fields });

// `{ toString: 1 }` can't be turned into text without throwing, yet the result must be null. In
// the last case no valid point is left, which has to count as no place, although an empty array
// would be truthy.
test.each([
  ['no record', null],
  ['an id with a blank', { id: 'a b', latlng: place }],
  ['an id of 65 characters', { id: 'a'.repeat(65), latlng: place }],
  ['an id that is no text', { id: { toString: 1 }, latlng: place }],
  ['no place', { id: 'a' }],
  ['only points that are none', { id: 'a', latlng: { lat: 91, lng: 0 }, latlngs: [{ lat: 0, lng: 181 }, null, 'x'] }],
])('a record with %s is refused', (_, record) => {
  expect(sanitizeMapObject(record)).toBeNull();
});

// Only the named fields are compared. An empty `rings` must become null, not the 0 that
// `Number('')` gives.
test.each([
  [{ id: 42 }, { id: '42' }],
  [{ type: 'tank' }, { type: 'tank' }],
  [{ type: 'a tank' }, { type: 'marker' }],
  [
    { name: 'n'.repeat(300), desc: null },
    { name: 'n'.repeat(200), desc: '' },
  ],
  [{ color: '#abcd' }, { color: '#abcd' }],
  [{ color: 'red"><script>' }, { color: null }],
  [{ visible: 0 }, { visible: true }],
  [{ sar: { Status: 'Draft', TeamSize: 3, Freq1: null, evil: 1 } }, { sar: { Status: 'Draft', TeamSize: 3 } }],
  [
    { sar: { evil: 1 }, clue: 'x' },
    { sar: null, clue: null },
  ],
  [{ folderId: 7 }, { folderId: 7 }],
  [{ folderId: '"7' }, { folderId: null }],
  [{ takType: 'a-f-G-U-C' }, { takType: 'a-f-G-U-C' }],
  [{ takType: 'b-m-p-s-m' }, { takType: 'b-m-p-s-m' }],
  [{ takType: 'b-m-r' }, { takType: null }],
  [{ customRadii: [100, 'x', 200] }, { customRadii: [100, 200] }],
  [{ customRadii: 'x' }, { customRadii: null }],
  [
    { bearing: '12.5', rings: '', radius: 'x' },
    { bearing: 12.5, rings: null, radius: null },
  ],
  [
    {
      latlngs: [
        { lat: 1, lng: 2, alt: 3 },
        { lat: 'x', lng: 2 },
      ],
    },
    { latlngs: [{ lat: 1, lng: 2 }] },
  ],
  [{ note: 'unknown' }, { note: 'unknown' }],
])('%j becomes %j', (fields, expected) => {
  expect(clean(fields)).toMatchObject(expected);
});

test('a record cannot change the prototype of its item, nor hide the item by saying that it is being moved', () => {
  // Parsed from text because `__proto__` in an object literal would set the prototype instead of
  // making a field.
  const item = sanitizeMapObject(
    JSON.parse('{"id":"a","latlng":{"lat":1,"lng":2},"_moving":true,"__proto__":{"hidden":true}}'),
  );
  expect(Object.getPrototypeOf(item)).toBe(Object.prototype);
  expect(item?.hidden).toBeUndefined();
  expect(item).not.toHaveProperty('_moving');
});

test('a line keeps its first 100,000 points', () => {
  // One point over the limit, without `isWhole`.
  expect(clean({ latlngs: Array(100_001).fill(place) })?.latlngs).toHaveLength(100_000);
});
