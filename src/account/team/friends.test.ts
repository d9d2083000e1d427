/*
 * Checks the functions that turn lists of unknown content into friends and invites, sort them, put
 * a last-seen time into words and find the news between two lists. The sort, diff and count cases
 * pass plain objects through the readers first, so each object names just the fields that matter
 * to it. Times are counted back from one fixed moment, so results don't depend on the day of the
 * run.
 */
import { expect, test } from 'vitest';
import {
  diffFriendChanges,
  friendLastSeenText,
  pendingFriendCount,
  readFriends,
  readInvites,
  sortFriends,
} from './friends';

const now = Date.parse('2026-05-01T12:00:00Z');
const ago = (seconds: number) => new Date(now - 1000 * seconds).toISOString();

// A time 60 s ahead gives a negative age, which is raised to 0. At 150 s the age equals
// `onlineTime` and is no longer below it, so 2.5 minutes are cut to 2; likewise 23.9 hours become
// 1434 minutes and then 23h.
test.each([
  ['', 'Never'],
  ['yesterday', 'Never'],
  [ago(-60), 'Online'],
  [ago(149), 'Online'],
  [ago(150), '2m ago'],
  [ago(59 * 60 + 59), '59m ago'],
  [ago(23.9 * 3600), '23h ago'],
  [ago(25 * 3600), '1d ago'],
])('who was last seen at "%s" reads "%s"', (lastSeen, text) => {
  expect(friendLastSeenText({ lastSeen }, now)).toBe(text);
});

test('friends who are online come first, then the last seen, and those who never were last', () => {
  const friends = readFriends([
    { id: 'never' },
    { id: 'old', lastSeen: ago(9000) },
    { id: 'online', online: true, lastSeen: ago(100) },
    { id: 'new', lastSeen: ago(300) },
  ]);
  expect(sortFriends(friends).map(({ id }) => id)).toEqual(['online', 'new', 'old', 'never']);
});

test('lists of anything become what has an id, each once, and invites need a code', () => {
  expect(readFriends('<html>')).toEqual([]);
  const friends = readFriends([null, 4, { callsign: 'x' }, { id: 'a', callsign: {}, online: 'no' }, { id: 'a' }]);
  expect(friends).toMatchObject([{ id: 'a', callsign: '', online: false }]);
  expect(readInvites([{ id: 'a' }, { id: 'b', code: 'TEAM' }])).toMatchObject([{ id: 'b', code: 'TEAM' }]);
});

test('who has asked, and who has accepted, is news; what the user has accepted is none', () => {
  const incoming = { id: 'in', status: 'pending', direction: 'incoming' };
  const outgoing = { id: 'out', status: 'pending', direction: 'outgoing' };
  const ids = (before: object[], after: object[]) => {
    const { requests, accepted } = diffFriendChanges(readFriends(before), readFriends(after));
    return [requests, accepted].map((list) => list.map(({ id }) => id));
  };
  expect(ids([], [incoming])).toEqual([['in'], []]);
  expect(ids([incoming, outgoing], [incoming, outgoing])).toEqual([[], []]);
  // Both friendships turn accepted, but just "out" was outgoing in the list before, so "in" is the
  // user's own doing.
  expect(
    ids(
      [incoming, outgoing],
      [
        { ...incoming, status: 'accepted' },
        { ...outgoing, status: 'accepted' },
      ],
    ),
  ).toEqual([[], ['out']]);
  expect(pendingFriendCount(readFriends([incoming, outgoing]), readInvites([{ id: 'b', code: 'TEAM' }]))).toBe(2);
});
