import { expect, test } from 'vitest';
import type { MapObject } from '../../objects/store/map-object';
import frames from '../../testing/tak-frames.json';
import { readCotColor, toCotColor } from './colors';
import type { CotDetection } from './cot-record';
import { decodeCotInput } from './decode';
import { readEmbeddedObject } from './embedded-item';
import { cotRecordToMapObject, isCotDrawingRecord, takItemId } from './read-drawing';
import { buildCotDeleteXml, mapObjectToCotXml, objectCotXml } from './write-item';

const now = Date.UTC(2026, 2, 1, 12);
const latlng = { lat: 47, lng: 11 };
const corners = [latlng, { lat: 47.1, lng: 11 }, { lat: 47.1, lng: 11.2 }];
const self = { selfUid: 'QUARL.p1', callsign: 'Me' };

const makeItem = (fields: Partial<MapObject>): MapObject => ({
  ...{ id: 7, type: 'marker', name: 'A & B', visible: true, createdAt: 1, updatedAt: 2 },
  ...fields,
});
const write = (fields: Partial<MapObject>, options = {}) =>
  mapObjectToCotXml(makeItem(fields), { ...self, ...options }, now);
const read = (text: string | null) => decodeCotInput(text, now) as CotDetection;
const readBack = (fields: Partial<MapObject>) => cotRecordToMapObject(read(write(fields)), now);

test('a drawing from TAK becomes the item that it looks like', () => {
  const items = (['area', 'line', 'marker'] as const).map((name) => cotRecordToMapObject(read(frames[name].xml), now));
  expect(items).toMatchObject([
    {
      ...{ id: 'tak:area-1', takUid: 'area-1', type: 'polygon', name: 'Sector 2', color: '#00ff00' },
      ...{ fillOpacity: 0.5, thickness: 4, latlngs: [{ lat: 47, lng: 11 }, {}, { lat: 47.1, lng: 11.2 }] },
    },
    { type: 'line', color: '#ff0000', latlngs: [{}, {}, { lat: 47.2, lng: 11.3 }] },
    { type: 'marker', pinIcon: 'pt_dot', color: '#0000ff', desc: 'Key under the stone', takType: 'b-m-p-s-m' },
  ]);
  expect(items[0]?.latlngs).toHaveLength(3);
});

test.each<[item: Partial<MapObject>, back: Partial<MapObject>]>([
  [
    { latlng, color: '#f0a', desc: 'x < y' },
    { type: 'marker', latlng, name: 'A & B', color: '#ff00aa', desc: 'x < y' },
  ],
  [
    { type: 'polygon', latlngs: corners, fillOpacity: 0.4 },
    { type: 'polygon', latlngs: corners, fillOpacity: 0.4 },
  ],
  [
    { type: 'track', latlngs: corners, thickness: 2.5 },
    { type: 'line', latlngs: corners, thickness: 2.5 },
  ],
  [
    { type: 'range', latlng, customRadii: [100, 500, 300] },
    { type: 'buffer', bufferRadius: 500 },
  ],
])('an item written and read again keeps its place and its look: %j', (item, back) => {
  expect(readBack(item)).toMatchObject({ takUid: 'QUARL.p1.obj.7', ...back });
});

test('sectors and circles reach TAK as the outline that the map draws, also over the date line', () => {
  const centre = { lat: 0, lng: 179.99 };
  for (const item of [
    { type: 'sector', latlng: centre, b1: 60, b2: 120, outer: 5000 },
    { type: 'circle', latlng: centre, radius: 5000 },
  ]) {
    const back = readBack(item);
    expect(back?.type).toBe('polygon');
    const lngs = back?.latlngs?.map(({ lng }) => lng) ?? [];
    expect(lngs.length).toBeGreaterThan(30);
    expect(Math.max(...lngs.map(Math.abs))).toBeLessThanOrEqual(180);
    expect(Math.min(...lngs)).toBeCloseTo(-179.97, 1); // 5 km east
  }
});

test('long lines are thinned, and keep their ends', () => {
  const latlngs = Array.from({ length: 1000 }, (_, index) => ({ lat: index / 100, lng: 0 }));
  const back = readBack({ type: 'track', latlngs })?.latlngs;
  expect([back?.length, back?.[0].lat, back?.at(-1)?.lat]).toEqual([400, 0, 9.99]);
});

test('what is hidden or has no place is not sent, and other kinds only to devices that know them', () => {
  expect([write({ latlng, visible: false }), write({}), write({ type: 'plugin-x', latlng })]).toEqual([
    null,
    null,
    null,
  ]);
  expect(write({ type: 'plugin-x', latlng }, { quarlRef: 7 })).toContain('<__quarl v="1" ref="7"/>');
});

test('an item from TAK goes back under its uid and type, without a record of ours', () => {
  const text = objectCotXml(makeItem({ id: 'tak:u1', takUid: 'u1', takType: 'a-h-G', latlng }), false, self, now);
  expect(text).toMatch(/^<event version="2.0" uid="u1" type="a-h-G"/);
  expect(text).not.toContain('__quarl');
});

test('the whole record goes along where there is room', () => {
  const sar = { Status: 'Draft', Notes: 'Grüße "x"' };
  const embedded = (item: MapObject, isDirect: boolean) =>
    readEmbeddedObject(objectCotXml(item, isDirect, self, now) ?? '');
  const small = makeItem({ latlng, sar, startedAt: 5 });
  const { startedAt: _, ...record } = small;
  expect(embedded(small, false)).toEqual({ data: { ...record, syncedAt: now } });
  const longLists = [600, 2000].map((length) => Array.from({ length }, () => ({ lat: 47.1234567, lng: 11.1234567 })));
  for (const latlngs of longLists) {
    const large = makeItem({ type: 'track', latlngs });
    expect(embedded(large, false)).toEqual({ ref: '7' });
    expect(embedded(large, true)).toMatchObject({ data: { latlngs } });
  }
  expect(readEmbeddedObject(buildCotDeleteXml('QUARL.p1.obj.7', now, 'a&b'))).toEqual({ del: 'a&b' });
  const hostile = '<__quarl '.repeat(200_000); // must not stop the page
  for (const text of [
    '<event/>',
    '<__quarl d="%%"/>',
    `<__quarl d="${btoa('{}')}"/>`,
    '<__quarl xref="1"/>',
    hostile,
  ]) {
    expect(readEmbeddedObject(text)).toBeNull();
  }
});

test('a deletion names its target', () => {
  expect(decodeCotInput(buildCotDeleteXml('x', now), now)).toEqual({ type: 'cot_delete', uid: 'x', ts: now });
});

const record = (fields: Partial<CotDetection>): CotDetection => ({
  ...{ type: 'cot_detection', uid: 'u', lat: 1, lon: 2, cot_type: 'a-h-G', how: 'h-e' },
  ...fields,
});

test.each<[fields: Partial<CotDetection>, isDrawing: boolean]>([
  [{}, true],
  [{ how: 'm-g' }, false],
  [{ endpoint: '*:-1:stcp' }, false],
  [{ takv_platform: 'WinTAK' }, false],
  [{ uid: 'SORD.1' }, false],
  [{ remarks: 'Conf: 50%' }, false],
  [{ remarks: 'ArcFace .9' }, false],
  [{ remarks: 'Thermal blanket found' }, true],
  [{ cot_type: 'b-m-r', how: 'm-g' }, true],
  [{ cot_type: 'b-i-v' }, false],
])('%j is a drawing: %s', (fields, isDrawing) => {
  expect(isCotDrawingRecord(record(fields))).toBe(isDrawing);
});

test('markers have the colour of their side, unless they have one of their own', () => {
  const colorOf = (fields: Partial<CotDetection>) => cotRecordToMapObject(record(fields))?.color;
  expect(colorOf({})).toBe('#ff3b30');
  expect(colorOf({ color: '-1' })).toBe('#ff3b30');
  expect(colorOf({ color: '-65536' })).toBe('#ff0000');
  expect(colorOf({ cot_type: 'b-m-p-w' })).toBe('#f97316');
  expect(cotRecordToMapObject(record({ cot_type: 'u-d-f' }))).toBeNull();
});

test('ids and colours of TAK', () => {
  expect([takItemId('a.b-1'), takItemId('a b')]).toEqual(['tak:a.b-1', expect.stringMatching(/^tak:h[0-9a-z]+$/)]);
  const colors: [string, number][] = [
    ['#ff0000', 1],
    ['#f00', 0],
    ['#ff000080', 0.5],
    ['red', 1],
  ];
  expect(colors.map(([color, alpha]) => toCotColor(color, alpha))).toEqual(['-65536', '16711680', '-1', '-1']);
  expect([readCotColor('4278190335'), readCotColor(''), readCotColor('red')]).toEqual([
    { color: '#0000ff', alpha: 1 },
    undefined,
    undefined,
  ]);
});
