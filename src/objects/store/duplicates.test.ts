import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordSent } from '../../testing/item-feed';
import { sweepEchoesAndDuplicates } from './duplicates';
import type { NewMapObject } from './map-object';
import { createMapObject, mapObjects } from './object-store';
import { removeRemoteObject } from './remote-merge';
import { itemTombstones } from './tombstones';

const place = { lat: 46, lng: 8 };
const add = (id: string | number, fields: Partial<NewMapObject> = {}) =>
  createMapObject({ id, type: 'marker', name: 'Camp', latlng: place, ...fields });

beforeEach(() => void vi.useFakeTimers());
afterEach(() => vi.clearAllTimers());

test('of equal items the one whose id comes first as text stays, with a photo that only a copy has', () => {
  const photo = 'data:image/png;base64,AAAA';
  const sent = recordSent();
  add(9, { photo });
  add(17, { clue: null });
  add('tak:1');
  expect(sweepEchoesAndDuplicates()).toBe(true);
  expect(mapObjects().map(({ id }) => id)).toEqual([17, 'tak:1']);
  expect(mapObjects()[0].photo).toBe(photo);
  expect(sent).toEqual(['-9']);
  expect(itemTombstones.get(9)).not.toBeNull();
  expect(sweepEchoesAndDuplicates()).toBe(false);
});

test.each<[string, Partial<NewMapObject>, Partial<NewMapObject>]>([
  ['colours', { color: '#ff0000' }, { color: '#00ff00' }],
  ['ends of a bearing line', { latlngs: [place, { lat: 47, lng: 8 }] }, { latlngs: [place, { lat: 47, lng: 9 }] }],
  ['search periods', { sar: { OpPeriod: '1' } }, { sar: { OpPeriod: '2' } }],
  ['instructions for a clue', { clue: { instructions: 'collect' } }, { clue: null }],
  ['rings', { rings: 3 }, { rings: 4 }],
  ['spacings', { spacing: 100 }, { spacing: 200 }],
  ['radii', { radius: 100 }, { radius: 500 }],
  ['photos', { photo: 'data:image/png;base64,AAAA' }, { photo: 'data:image/png;base64,BBBB' }],
])('items with different %s are no copies', (_, first, second) => {
  add(1, first);
  add(2, second);
  expect(sweepEchoesAndDuplicates()).toBe(false);
  add(3, second);
  expect(sweepEchoesAndDuplicates()).toBe(true);
  expect(mapObjects().map(({ id }) => id)).toEqual([1, 2]);
});

test('the clues of an assignment that goes as a copy name the one that stays, and are compared then', () => {
  const latlngs = [place, { lat: 47, lng: 8 }];
  const clue = (id: string, name: string, assignmentId: string) =>
    add(id, { type: 'clue', name, clue: { assignmentId } });
  const clues = () => mapObjects().flatMap(({ id, clue }) => (clue ? `${id} of ${clue.assignmentId}` : []));
  const sent = recordSent();
  // One file, imported on two devices
  for (const device of ['1', '2']) {
    add(`area${device}`, { type: 'assignment-line', latlng: null, latlngs });
    clue(`boot${device}`, 'Boot', `area${device}`);
  }
  clue('glove', 'Glove', 'area2');
  sweepEchoesAndDuplicates();
  expect(clues()).toEqual(['boot1 of area1', 'glove of area1']);
  expect(sent).toEqual(['+glove', '-area2', '-boot2']);

  clue('hat', 'Hat', 'area2'); // arrives late
  add('area3', { type: 'assignment-line', latlng: null, latlngs });
  clue('scarf', 'Scarf', 'area3');
  removeRemoteObject('area3', 'account'); // another device was faster
  vi.runOnlyPendingTimers();
  expect(clues()).toEqual(['boot1 of area1', 'glove of area1', 'hat of area1', 'scarf of area1']);
  expect(sweepEchoesAndDuplicates()).toBe(false);
});

test('an echo from TAK goes while the own item exists', () => {
  add('own.1');
  add('tak:QUARL.me.obj.own-1', { name: 'Renamed' });
  add('tak:QUARL.me.obj.other', { name: 'Other' });
  sweepEchoesAndDuplicates();
  expect(mapObjects().map(({ id }) => id)).toEqual(['own.1', 'tak:QUARL.me.obj.other']);
  expect(itemTombstones.entries()).toEqual([]);
});
