import { expect, test } from 'vitest';
import type { MapObject } from '../../objects/store/map-object';
import { hashCloudItem, hashOf, readCloudItems } from './cloud-item';
import { planCloudPush } from './push-plan';
import { freshState, readSyncState, writeSyncState } from './sync-state';

const now = Date.UTC(2027, 0, 1);
const item = (updatedAt?: number) =>
  ({ id: 7, type: 'marker', name: 'Hut', latlng: { lat: 46, lng: 8 }, updatedAt }) as MapObject;

test('the hash is the same on all devices', () => {
  expect(hashCloudItem('abc')).toBe('7aigaz:3');
  expect(hashCloudItem('Hütte 🏔')).toBe(hashCloudItem('Hütte \ud83c\udfd4'));
});

test.each([
  ['an item without a time', { local: item() }, 1],
  ['one that the service has', { local: item(5), known: { v: 5, h: hashOf(item(5)) } }, null],
  ['one that was hidden, which leaves its time', { local: item(5), known: { v: 5, h: 'x:1' } }, 6],
  ['one from a clock that runs ten minutes ahead', { local: item(now + 600_000) }, now + 60_000],
  [
    'one that others changed with such a clock',
    { local: item(now), known: { v: now + 600_000, h: '' } },
    now + 600_001,
  ],
  ['an old copy of what was deleted since', { local: item(5), known: { v: 6, h: '', dead: true } }, null],
  ['what was changed after its deletion', { local: item(7), known: { v: 6, h: '', dead: true } }, 7],
  ['a deletion', { deletedAt: 9, known: { v: 5, h: 'x:1' } }, 9],
  ['a deletion that the service has', { deletedAt: 9, known: { v: 9, h: '', dead: true } }, null],
  [
    'the deletion of an item that is there again',
    { local: item(5), deletedAt: 9, known: { v: 5, h: hashOf(item(5)) } },
    null,
  ],
  ['what is neither here nor deleted', { known: { v: 5, h: 'x:1' } }, null],
])('%s is sent as a version above the known one, or not at all', (_, change, version) => {
  expect(planCloudPush('7', { deletedAt: null, now, ...change })?.entry.updatedAt ?? null).toBe(version);
});

test('entries of the service that nobody can use are left out', () => {
  const whole = { id: '__proto__', updatedAt: 5, data: { name: 'Hut' } };
  const list = [
    whole,
    null,
    'x',
    { id: 'a' },
    { updatedAt: 5, data: {} },
    { id: 'b', updatedAt: '5', data: {} },
    { id: 'c', updatedAt: 5 },
  ];
  expect(readCloudItems(list)).toEqual([whole]);
  expect(readCloudItems('<html>')).toEqual([]);
});

test('the stored state counts only whole, and with the database that it was written with', () => {
  const state = { user: 'ann', cursor: '7', known: new Map([['__proto__', { v: 5, h: 'x:1' }]]), store: 'first' };
  const text = writeSyncState(state);
  expect(readSyncState(text, 'first')).toEqual(state);
  for (const [damaged, store] of [
    [text, 'second'],
    [text.slice(0, -5), 'first'],
    [text.replace('5', '"5"'), 'first'],
    ['[]', 'first'],
    [null, 'first'],
  ] as const) {
    expect(readSyncState(damaged, store)).toEqual(freshState(store));
  }
});
