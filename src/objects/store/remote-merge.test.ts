/*
 * Plays records and deletions from several sources into the object store and checks which copy
 * wins, which tombstones remain and what is passed on. The clock is faked and stands at `now`
 * until a test advances it, so an item added here without a time counts as changed at `now`, and
 * offsets such as `now + 5` decide each case. `sent` is started afresh before each test and lists
 * `+id` for a change and `-id` for a deletion that goes out; what merely came in from a link does
 * not appear there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordSent } from '../../testing/item-feed';
import { deleteObject } from './deletion';
import { addMapObject } from './local-changes';
import { findObject, mapObjects } from './object-store';
import { applyRemoteItem, removeRemoteObject } from './remote-merge';
import { itemTombstones } from './tombstones';

const now = Date.UTC(2027, 0, 1);
const place = { lat: 46, lng: 8 };
const record = (fields: object = {}) => ({
  id: 'a',
  type: 'marker',
  name: 'theirs',
  latlng: place,
  updatedAt: now,
  ...fields,
});
let sent: string[];

beforeEach(() => {
  vi.useFakeTimers({ now });
  sent = recordSent();
});
afterEach(() => vi.clearAllTimers());

// Equal times don't replace anything for `mesh`, which is no member, so the first record is
// ignored. One millisecond more is enough. A field that the record lacks is cleared or kept by its
// merge rule: `pinIcon` goes, `iconSize` stays.
test('the newer copy replaces what it may, and nothing of the kind and photo', () => {
  const photo = 'data:image/png;base64,AAAA';
  const item = addMapObject({
    id: 'a',
    type: 'clue',
    name: 'mine',
    pinIcon: 'flag',
    iconSize: 2,
    photo,
    latlng: place,
  });
  const { updatedAt } = item;
  applyRemoteItem(record({ updatedAt }), 'mesh');
  expect(item.name).toBe('mine');
  applyRemoteItem(record({ updatedAt: updatedAt + 1, photo: 'x', latlng: { lat: 1, lng: 2 } }), 'mesh');
  expect(item).toMatchObject({ type: 'clue', name: 'theirs', iconSize: 2, photo, latlng: { lat: 1, lng: 2 } });
  expect(item.pinIcon).toBeUndefined();
  expect(mapObjects()).toHaveLength(1);
});

// A peer without `updatedAt` is compared by `syncedAt`: 5 beats 4, and a tie keeps the item. The
// account is compared by `updatedAt` even then, so a missing time counts as 0 and its `syncedAt`
// of 9 is ignored.
test.each([
  ['a peer', { syncedAt: 5 }, 'theirs'],
  ['a peer', { syncedAt: 4 }, 'mine'],
  ['account', { syncedAt: 9 }, 'mine'],
])('without a time of change, a copy from %s with %j leaves the name %s', (source, times, expected) => {
  const item = addMapObject({ id: 'a', type: 'marker', name: 'mine', latlng: place });
  Object.assign(item, { syncedAt: 4 });
  applyRemoteItem(record({ updatedAt: null, ...times }), source);
  expect(item.name).toBe(expected);
});

test('a deleted item stays deleted, and a sender who does not know is told once', () => {
  addMapObject({ id: 'a', type: 'marker', latlng: place, updatedAt: now + 60_000 }); // from a clock that runs ahead
  deleteObject('a');
  // Adding renewed the time to `now + 60_001`, and the deletion took that over. A record of the
  // same time is therefore still blocked, and only `now + 60_002` gets through below.
  applyRemoteItem(record({ updatedAt: now + 60_001 }), 'account');
  applyRemoteItem(record({ updatedAt: now + 60_001 }), 'peer');
  // Asked for again within 30 seconds, so no third `-a` goes out.
  applyRemoteItem(record(), 'peer');
  expect(sent).toEqual(['+a', '-a', '-a']);
  expect(findObject('a')).toBeUndefined();

  applyRemoteItem(record({ updatedAt: now + 60_002 }), 'peer');
  expect(findObject('a')?.name).toBe('theirs');
  expect(itemTombstones.get('a')).toBeNull();
});

test('a deletion from elsewhere is remembered at its own time and passed on', () => {
  for (const id of ['a', 'b']) applyRemoteItem(record({ id, name: id }), 'account');
  removeRemoteObject('a', 'account', now + 5);
  // TAK gives no time, so `b` is buried at `now`. There is no item `device`, hence neither a
  // tombstone nor a message for it.
  for (const id of ['b', 'device']) removeRemoteObject(id, 'tak');
  expect(mapObjects()).toHaveLength(0);
  expect(itemTombstones.entries()).toEqual([
    ['a', now + 5],
    ['b', now],
  ]);
  expect(sent).toEqual(['-a', '-b']);
});

// The item has the time `now`. A deletion at `now - 1` is older and loses, except from the
// account, which decides regardless of times unless the id is one from TAK.
test.each([
  ['leaves what a member has changed after it', 'a', now - 1, 'peer', 1],
  ['removes what a member has changed before it', 'a', now + 5, 'peer', 0],
  ['removes what the account says', 'a', now - 1, 'account', 0],
  ['leaves what a TAK user has drawn again, of which the account knows nothing', 'tak:a', now - 1, 'account', 1],
])('a deletion from elsewhere %s', (_, id, deletedAt, source, expected) => {
  addMapObject({ id, type: 'marker', latlng: place });
  removeRemoteObject(id, source, deletedAt);
  expect(mapObjects()).toHaveLength(expected);
});

test('a deletion by a member whose clock runs ahead blocks no later change', () => {
  const { updatedAt } = addMapObject({ id: 'a', type: 'marker', latlng: place });
  removeRemoteObject('a', 'peer', now + 1e9);
  // The time told is capped at the later of the clock and the item's last change, so a change 1 ms
  // later is accepted again.
  expect(itemTombstones.get('a')).toBe(updatedAt);
});

test('a deletion that is asked for again within 30 seconds is passed on after them, unless the item is back', () => {
  for (const id of ['a', 'b']) addMapObject({ id, type: 'marker', latlng: place });
  for (const id of ['a', 'b']) deleteObject(id);
  sent.length = 0;
  // The first request for each id is answered at once, the repeats only mark it as asked for
  // again.
  for (const id of ['a', 'b', 'a', 'b', 'a']) applyRemoteItem(record({ id }), 'peer');
  applyRemoteItem(record({ id: 'b', updatedAt: now + 5 }), 'peer');
  expect(sent).toEqual(['-a', '-b']);
  // After 30 seconds `a` is sent once more, while `b` has lost its tombstone. The remaining time
  // shows that `a` is not repeated without a new request.
  vi.advanceTimersByTime(90_000);
  expect(sent).toEqual(['-a', '-b', '-a']);
});

test('of two changes made at the same time all members keep one, and what each has for themselves does not count', () => {
  const versions = ['one', 'two'].map((name) =>
    record({ name, visible: name === 'one', createdAt: 5, folderId: name }),
  );
  // Both orders of arrival have to end with the same name, since members receive the two versions
  // in different order.
  const results = [versions, versions.toReversed()].map(([first, second], index) => {
    const id = `item${index}`;
    applyRemoteItem({ ...first, id }, 'peer');
    applyRemoteItem({ ...second, id }, 'peer');
    return findObject(id)?.name;
  });
  expect(results).toEqual(['two', 'two']);
});

test('an item from a phone with a wrong date is taken, and a later change can replace whatever is taken', () => {
  applyRemoteItem(record({ id: 'wrong', updatedAt: Date.UTC(9999, 0) }), 'peer');
  applyRemoteItem(record({ id: 'hostile', updatedAt: Number.MAX_SAFE_INTEGER }), 'peer');
  expect(mapObjects().map(({ id }) => id)).toEqual(['wrong']);
  // Exactly at the limit, which still passes. The limit moves on with the clock, so 1 ms later
  // `latest + 1` passes too and can replace it.
  const latest = now + 1e15;
  applyRemoteItem(record({ id: 'late', updatedAt: latest }), 'peer');
  vi.advanceTimersByTime(1);
  applyRemoteItem(record({ id: 'late', name: 'changed', updatedAt: latest + 1 }), 'peer');
  expect(findObject('late')?.name).toBe('changed');
});

test.each([
  ['peer', { visible: true, folderId: 'mine' }],
  ['mesh', { visible: true, folderId: 'mine' }],
  ['account', { visible: false, folderId: 'theirs' }],
])('what %s hides and files changes the item here to %o', (source, expected) => {
  addMapObject({ id: 'a', type: 'marker', latlng: place, folderId: 'mine' });
  const hidden = { visible: false, folderId: 'theirs', updatedAt: now + 5 };
  // `a` exists and is merged, `new` is created: these are separate paths, and both must ignore the
  // hiding by others.
  for (const id of ['a', 'new']) applyRemoteItem(record({ id, ...hidden }), source);
  expect(findObject('a')).toMatchObject({ name: 'theirs', ...expected });
  expect(findObject('new')?.visible).toBe(expected.visible);
});

test('a copy that another device removes first leaves its photo to the one that stays', () => {
  const photo = 'data:image/png;base64,AAAA';
  const copy = { type: 'marker', name: 'Camp', latlng: place };
  addMapObject({ id: '9', photo, ...copy });
  const kept = addMapObject({ id: '17', ...copy });
  // The photo has to be handed over before the item is dropped from the store.
  removeRemoteObject('9', 'peer');
  expect(mapObjects()).toEqual([kept]);
  expect(kept.photo).toBe(photo);
});

test('what TAK sends back of an own item is ignored while the item exists', () => {
  const own = addMapObject({ type: 'marker', name: 'mine', latlng: place });
  const uid = `QUARL.peer-1.obj.${String(own.id).replace('.', '-')}`;
  // Recognised by its id, the next record by its `takUid`. Once the own item is deleted, the same
  // record counts as a foreign item and is taken.
  applyRemoteItem(record({ id: `tak:${uid}` }), 'tak');
  applyRemoteItem(record({ id: 'x', takUid: uid }), 'tak');
  expect(mapObjects()).toEqual([own]);
  deleteObject(own.id);
  applyRemoteItem(record({ id: `tak:${uid}` }), 'tak');
  expect(mapObjects()).toHaveLength(1);
  expect(sent).toEqual([`+${own.id}`, `-${own.id}`]);
});

test('notes of a peer are cut where they are too long, those of the user’s own devices are not', () => {
  const desc = 'x'.repeat(30_000);
  applyRemoteItem(record({ desc }), 'peer');
  applyRemoteItem(record({ id: 'b', desc }), 'account');
  expect(['a', 'b'].map((id) => findObject(id)?.desc?.length)).toEqual([20_000, 30_000]);
});
