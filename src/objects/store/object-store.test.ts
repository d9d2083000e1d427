import { expect, test, vi } from 'vitest';
import { addMapObject, addMapObjects, changeItems } from './local-changes';
import { createMapObject, findFolder, findObject, makeId, mapObjects, replaceObjects } from './object-store';

const at = (lat: number) => ({ lat, lng: 8 });

test('new items are numbered by kind, and filed by it', () => {
  const kinds = ['marker', 'marker', 'waypoint', 'track', 'assignment-area', 'marker'];
  const items = kinds.map((type) => createMapObject({ type, latlng: at(1) }));
  expect(items.map(({ name, folderId }) => `${name}, ${findFolder(folderId)?.name}`)).toEqual([
    'Marker 1, Markers',
    'Marker 2, Markers',
    'Waypoint 1, Lines & Polygons',
    'Track 1, Tracks',
    'Assignment area 1, Assignments',
    'Marker 3, Markers',
  ]);
});

test('a highlight has its colour and opacity, unless it names others', () => {
  const latlngs = [at(1), at(2), at(3)];
  expect(createMapObject({ type: 'highlight', latlngs })).toMatchObject({ color: '#facc15', fillOpacity: 0.32 });
  const own = { type: 'highlight', latlngs, color: '#000000', fillOpacity: 0 };
  expect(createMapObject(own)).toMatchObject(own);
});

test('no two items have the same id, whatever ids they come with and however fast they are made', () => {
  vi.useFakeTimers();
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  const ids = [1, '1', 0, null, undefined, 'constructor', 'constructor'];
  for (const id of ids) createMapObject({ type: 'marker', id: id as string, latlng: at(1) });
  expect(new Set(mapObjects().map(({ id }) => String(id))).size).toBe(ids.length);
  expect(findObject('1')?.id).toBe(1);
  expect(findObject('toString')).toBeUndefined();
  const [first] = mapObjects();
  replaceObjects([]);
  expect([findObject(first.id), makeId()]).toEqual([undefined, Date.now() + 0.5]);
});

test('an item that the map has already is not added again, whatever its colour', () => {
  const record = { type: 'marker', name: 'Camp', color: '#ff0000', latlng: at(45.1234567) };
  const camp = addMapObject(record);
  expect(addMapObject({ ...record, color: '#00ff00', latlng: at(45.1234568) })).toBe(camp);
  const others = [
    { ...record, latlng: at(45.12346) },
    { ...record, name: 'Hut' },
    { ...record, id: 'own' },
  ];
  expect(addMapObjects([...others, others[1]])).toHaveLength(4);
  expect(mapObjects()).toHaveLength(4);
  changeItems([camp], { name: 'Old camp' });
  expect(addMapObject({ ...record, name: 'Old camp' })).toBe(camp);
});
