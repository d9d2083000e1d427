import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { quarlUndo } from '../../ui/undo-banner';
import { appUndoStack } from '../../ui/undo-stack';
import { deleteObject, deleteObjects } from './deletion';
import { createFolder } from './folders';
import { sendDeleteToTeam, sendObjectToTeam } from './item-hooks';
import { addMapObject, commitChange } from './local-changes';
import { mapObjects, objectFolders } from './object-store';
import { applyRemoteItem } from './remote-merge';
import { itemTombstones } from './tombstones';

const add = (name: string) => addMapObject({ id: name, type: 'marker', name, latlng: { lat: 46, lng: 8 } });
const names = () =>
  mapObjects()
    .map(({ name }) => name)
    .join('');
let sent: string[];

beforeEach(async () => {
  vi.useFakeTimers();
  [...'abcde'].forEach(add);
  await Promise.resolve();
  sent = [];
  sendObjectToTeam.connect(({ id }) => void sent.push(`+${id}`));
  sendDeleteToTeam.connect((id) => void sent.push(`-${id}`));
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
  await Promise.resolve();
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

test('every change has a later time, and one that cannot be sent keeps no other from being sent', async () => {
  const [a, b] = mapObjects();
  const before = a.updatedAt;
  sendObjectToTeam.connect(({ id }) => {
    if (id === 'a') throw new Error('no link');
    sent.push(`+${id}`);
  });
  void commitChange({ changed: [a, b] });
  void commitChange({ changed: [a] });
  await Promise.resolve();
  expect(a.updatedAt).toBe(before + 2);
  expect(sent).toEqual(['+b']);
});

test('thousands of items are sent in order, without stopping the page', async () => {
  let clock = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => clock);
  sendObjectToTeam.connect(({ id }) => {
    clock += 1;
    sent.push(`+${id}`);
  });
  const added = Array.from({ length: 100 }, (_, index) => add(`item-${index}`));
  void commitChange({ removed: [added[0]] });
  await Promise.resolve();
  expect(sent.length).toBeLessThan(20);
  vi.advanceTimersByTime(100);
  expect(sent).toEqual([...added.map(({ id }) => `+${id}`), '-item-0']);
});
