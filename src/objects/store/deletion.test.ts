import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordSent } from '../../testing/item-feed';
import { quarlUndo } from '../../ui/undo-banner';
import { appUndoStack } from '../../ui/undo-stack';
import { deleteObject, deleteObjects } from './deletion';
import { createFolder } from './folders';
import { addMapObject } from './local-changes';
import { mapObjects, objectFolders } from './object-store';
import { applyRemoteItem } from './remote-merge';
import { itemTombstones } from './tombstones';

const add = (name: string) => addMapObject({ id: name, type: 'marker', name, latlng: { lat: 46, lng: 8 } });
const names = () =>
  mapObjects()
    .map(({ name }) => name)
    .join('');
let sent: string[];

beforeEach(() => {
  vi.useFakeTimers();
  [...'abcde'].forEach(add);
  sent = recordSent();
});
afterEach(() => vi.clearAllTimers());

test('an undone deletion puts the items back where they were, keeps later ones and tells the team', async () => {
  const [, b, c, , e] = mapObjects();
  deleteObjects([e, b, c], { label: 'Deleted 3 items' });
  expect(names()).toBe('ad');
  add('f');
  deleteObject('a');
  expect(appUndoStack.peek()?.label).toBe('Deleted "a"');
  const deletedAt = itemTombstones.get('b') ?? 0;
  await quarlUndo();
  await quarlUndo();
  expect(names()).toBe('abcdef');
  expect(sent).toEqual(['-e', '-b', '-c', '+f', '-a', '+a', '+b', '+c', '+e']);
  expect(b.updatedAt).toBeGreaterThan(deletedAt);
  expect(itemTombstones.entries()).toEqual([]);
});

test('a deletion is undone also where a newer copy came from another device, which never has the photo', async () => {
  const [a] = mapObjects();
  Object.assign(a, { photo: 'data:image/png;base64,AAAA', startedAt: 5 });
  deleteObject('a');
  applyRemoteItem({ ...a, name: 'A', photo: undefined, startedAt: undefined, updatedAt: Date.now() + 9 }, 'peer');
  await quarlUndo();
  expect(mapObjects().filter(({ id }) => id === 'a')).toMatchObject([{ name: 'A', photo: a.photo, startedAt: 5 }]);
});

test('folders deleted with all items come back beside those made since', async () => {
  const [markers] = objectFolders();
  deleteObjects(mapObjects(), { label: 'Deleted 5 items', withFolders: true });
  expect([names(), objectFolders()]).toEqual(['', []]);
  const camps = createFolder('Camps');
  await quarlUndo();
  expect(names()).toBe('abcde');
  expect(objectFolders()).toEqual([markers, camps]);
});
