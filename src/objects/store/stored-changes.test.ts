import { expect, test } from 'vitest';
import type { MapObject } from './map-object';
import { addRecord, mapObjects, objectFolders, replaceFolders } from './object-store';
import { takeStoredItems } from './stored-changes';

const folder = (id: string, name: string) => ({ id, name, visible: true });
const nothing = { objects: [], folders: [], periods: [] };

test('a folder that was deleted and made again stays when another page has saved first', () => {
  const known = { ...nothing, folders: [folder('old', 'Teams')] };
  const again = folder('new', 'Teams');
  replaceFolders([again]);
  addRecord({ type: 'marker', latlng: { lat: 46, lng: 8 }, folderId: 'new' });
  takeStoredItems(known, { ...known, folders: [...known.folders, folder('theirs', 'Camps')] });
  expect(objectFolders()).toEqual([folder('theirs', 'Camps'), again]);
  expect(mapObjects()[0].folderId).toBe('new');
});

test('a track that the user has filed with the lines on another page stays there', () => {
  const track = addRecord({ type: 'track', latlngs: [{ lat: 46, lng: 8 }], folderId: 'lines' });
  takeStoredItems(nothing, { ...nothing, folders: [folder('lines', 'Lines & Polygons'), folder('tracks', 'Tracks')] });
  expect(mapObjects()).toEqual([track]);
  expect(track.folderId).toBe('lines');
});

test('an item that went from here stays when another page has changed it since, and else goes there too', () => {
  const record = (id: number, updatedAt: number) => ({
    id,
    type: 'marker',
    name: `${id}`,
    visible: true,
    updatedAt,
    latlng: { lat: 46, lng: id },
  });
  const known = { ...nothing, objects: [record(1, 5), record(2, 5)] as MapObject[] };
  takeStoredItems(known, { ...nothing, objects: [record(1, 6), record(2, 5)] as MapObject[] });
  expect(mapObjects().map(({ name }) => name)).toEqual(['1']);
});
