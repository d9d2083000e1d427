/** Friends and invites as the account service tells them. */
import { readText } from '../../ui/records/record-list';

export type FriendRecord = {
  /** Of the friendship. */
  id: string;
  callsign: string;
  email: string;
  emailMasked: string;
  online: boolean;
  /** As ISO 8601. */
  lastSeen: string;
  status: string;
  /** Who has asked, while it is pending: "incoming" for a request to this user, or "outgoing". */
  direction: string;
};

/** Into a session of Team Sync. */
export type SyncInvite = { id: string; fromCallsign: string; code: string; transport: string; bridgeUrl: string };

/** The records of an answer that have an id, each once. */
function readRecords<Entry extends { id: string }>(list: unknown, read: (record: Record<string, unknown>) => Entry) {
  const entries = (Array.isArray(list) ? list : []).map((record) => read(Object(record))).filter(({ id }) => id);
  return [...new Map(entries.map((entry) => [entry.id, entry])).values()];
}

export const readFriends = (list: unknown): FriendRecord[] =>
  readRecords(list, (record) => ({
    id: readText(record.id),
    callsign: readText(record.callsign),
    email: readText(record.email),
    emailMasked: readText(record.emailMasked),
    online: record.online === true,
    lastSeen: readText(record.lastSeen),
    status: readText(record.status),
    direction: readText(record.direction),
  }));

export const readInvites = (list: unknown): SyncInvite[] =>
  readRecords(list, (record) => ({
    id: readText(record.id),
    fromCallsign: readText(record.fromCallsign),
    code: readText(record.code),
    transport: readText(record.transport),
    bridgeUrl: readText(record.bridgeUrl),
  })).filter(({ code }) => code); // without one, a new session would begin

export function splitFriends(friends: readonly FriendRecord[]) {
  const pending = (way: string) => friends.filter(({ status, direction }) => status === 'pending' && direction === way);
  return {
    accepted: friends.filter(({ status }) => status === 'accepted'),
    incoming: pending('incoming'),
    outgoing: pending('outgoing'),
  };
}

const timeOf = ({ lastSeen }: FriendRecord): number => Date.parse(lastSeen) || 0;

/** Those who are online first, then by when they were last seen. */
export const sortFriends = (friends: readonly FriendRecord[]): FriendRecord[] =>
  friends.toSorted((a, b) => Number(b.online) - Number(a.online) || timeOf(b) - timeOf(a));

/** Who was seen within this time, in ms, counts as online. */
export const onlineTime = 150_000;

export function friendLastSeenText({ lastSeen }: Pick<FriendRecord, 'lastSeen'>, now = Date.now()): string {
  const seen = Date.parse(lastSeen);
  if (Number.isNaN(seen)) return 'Never';
  const age = Math.max(0, now - seen);
  if (age < onlineTime) return 'Online';
  const minutes = Math.floor(age / 60_000);
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}

/** What waits for an answer of the user. */
export const pendingFriendCount = (friends: readonly FriendRecord[], invites: readonly SyncInvite[]): number =>
  splitFriends(friends).incoming.length + invites.length;

/** Who has asked the user since, and who has accepted what the user had asked. */
export function diffFriendChanges(previous: readonly FriendRecord[], friends: readonly FriendRecord[]) {
  const before = new Map(previous.map((friend) => [friend.id, friend]));
  const { incoming, accepted } = splitFriends(friends);
  const { outgoing } = splitFriends(previous);
  return {
    requests: incoming.filter(({ id }) => before.get(id)?.status !== 'pending'),
    accepted: accepted.filter(({ id }) => outgoing.some((asked) => asked.id === id)),
  };
}
