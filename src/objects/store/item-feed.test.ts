import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { quarlUndo } from '../../ui/undo-banner';
import { deleteObject } from './deletion';
import { sweepEchoesAndDuplicates } from './duplicates';
import { createFolder } from './folders';
import { type ItemChange, itemFeed } from './item-feed';
import { addMapObjects, changeItems } from './local-changes';
import { createMapObject } from './object-store';
import { applyRemoteItem, removeRemoteObject } from './remote-merge';

const start = Date.UTC(2027, 0, 1);
const latlng = { lat: 46, lng: 8 };
const theirs = { id: 'theirs', type: 'marker', name: 'Hut', latlng, updatedAt: start };
const mine = { id: 'mine' };

/** Who has made the change, `+` and the id of each changed item, and `-`, the id and the second of each deletion. */
const describeChange = ({ changed, removed, from, isOwn }: ItemChange): string =>
  [
    typeof from === 'object' ? from.link : from,
    ...(isOwn ? ['own'] : []),
    ...changed.map(({ id }) => `+${id}`),
    ...removed.map(({ id, time }) => `-${id}@${(time - start) / 1000}`),
  ].join(' ');

let told: string[];

beforeEach(() => {
  vi.useFakeTimers({ now: start });
  addMapObjects(['mine', 'other'].map((id) => ({ id, type: 'marker', name: id, latlng })));
  applyRemoteItem(theirs, 'peer');
  vi.advanceTimersByTime(60_000);
  told = [];
  itemFeed.add((change) => told.push(describeChange(change)));
});
afterEach(() => vi.clearAllTimers());

test.each<[string, () => unknown, string[]]>([
  ['a change', () => changeItems([mine, { id: 'other' }], { desc: 'x' }), ['here +mine +other']],
  ['what others don’t see', () => changeItems([mine], { visible: false }, { isOwn: true }), ['here own +mine']],
  ['a folder', () => createFolder('Camps'), []],
  ['a new item from a peer', () => applyRemoteItem({ ...theirs, id: 'new', name: 'x' }, 'p1'), ['p1 +new']],
  [
    'a newer copy',
    () => applyRemoteItem({ ...theirs, name: 'x', updatedAt: start + 1 }, 'account'),
    ['account +theirs'],
  ],
  [
    'what the user has hidden on another device',
    () => applyRemoteItem({ ...theirs, visible: false, updatedAt: start + 1 }, 'account'),
    ['account own +theirs'],
  ],
  ['an old copy', () => applyRemoteItem(theirs, 'p1'), []],
  ['a deletion of what isn’t here', () => removeRemoteObject('unknown', 'p1'), []],
  [
    'a deletion by TAK, which goes on to the others',
    () => removeRemoteObject('theirs', 'tak'),
    ['tak -theirs@60', 'here -theirs@60'],
  ],
  [
    'a deletion by a peer, which goes on to the others',
    () => removeRemoteObject('theirs', 'p1', start + 5000),
    ['p1 -theirs@5', 'here -theirs@5'],
  ],
])('%s is told once', (_, change, expected) => {
  change();
  expect(told).toEqual(expected);
});

test('a deletion and its undoing are told once each, and a peer with an old copy hears of its first time', async () => {
  deleteObject('mine');
  vi.advanceTimersByTime(60_000);
  applyRemoteItem({ ...theirs, ...mine }, 'p1');
  await quarlUndo();
  expect(told).toEqual(['here -mine@60', 'here -mine@60', 'here +mine']);
});

test('removed copies are told, those of own items that came back from TAK to this device alone', () => {
  const photo = 'data:image/png;base64,AAAA';
  createMapObject({ id: 'z', type: 'marker', name: 'mine', latlng, photo });
  createMapObject({ id: 'tak:QUARL.me.obj.mine', type: 'marker', name: 'mine', latlng });
  sweepEchoesAndDuplicates();
  expect(told).toEqual(['here own +mine', 'here own -tak:QUARL.me.obj.mine@60', 'here -z@60']);
});
