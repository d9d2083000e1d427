/**
 * Tells the account service from time to time that the user is there, and hears how the friends are. The last list is
 * kept for starts without a network; requests and invites are announced once.
 */
import { createListeners } from '../../core/listeners';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { kvStore } from '../../core/storage/key-value-store';
import { readText } from '../../ui/records/record-list';
import { type AccountAnswer, callFriendsApi } from '../session/account-api';
import { type AccountChange, accountListeners, currentUser, isSignedIn, sessionToken } from '../session/account-state';
import { accountApiBase } from '../session/service-address';
import { renewSession } from '../session/session';
import { diffFriendChanges, type FriendRecord, onlineTime, readFriends, readInvites, type SyncInvite } from './friends';

const cacheKey = 'quarlith_friends_cache';
/** In ms, while the panel is closed and while it is open. */
const period = 60_000;
const periodInSight = 20_000;

/** From a sign-in until that user is gone. */
type Run = {
  /** The list before; undefined until the first answer. */
  known?: FriendRecord[];
  announced: Set<string>;
  isAsking: boolean;
  /** Something has happened since the question was sent. */
  isOverdue: boolean;
  /** The token that the service doesn't take any more. */
  refusedToken?: string | null;
};

const state = moduleState(() => ({
  friends: [] as FriendRecord[],
  invites: [] as SyncInvite[],
  /** Of the last answer. */
  fetchedAt: null as number | null,
  run: null as Run | null,
  isPanelOpen: false,
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
}));

export const friendEvents = {
  /** Also told when nothing but time has passed. */
  change: createListeners('friends'),
  request: createListeners<[friend: FriendRecord]>('friend-request'),
  accepted: createListeners<[friend: FriendRecord]>('friend-accepted'),
  invite: createListeners<[invite: SyncInvite]>('friend-invite'),
};

export const getFriends = (): FriendRecord[] => state.friends;
export const getSyncInvites = (): SyncInvite[] => state.invites;

/** In ms; null when there was no answer yet. */
export const friendsCacheAge = (): number | null => state.fetchedAt && Math.max(0, Date.now() - state.fetchedAt);

/** Whether the list no longer tells who is online. A network can be gone while the browser calls it there. */
export function areFriendsStale(): boolean {
  const age = friendsCacheAge();
  return age !== null && (!isOnline() || age > onlineTime);
}

// Requests

/** A request that is refused is sent again with a new token, unless somebody else has signed in meanwhile. */
async function askAsUser(path: string, body: object = {}): Promise<AccountAnswer> {
  const [user, token] = [currentUser(), sessionToken()];
  const ask = () => callFriendsApi(path, { method: 'POST', body });
  const answer = await ask();
  const isRenewed = answer.status === 401 && (await renewSession(token)) && currentUser() === user;
  return isRenewed ? ask() : answer;
}

/** `error` is the reason that the service gives; without an answer, the status is 0. */
export type FriendOutcome = { ok: boolean; status: number; error: string | null };

async function tellService(path: string, body?: object): Promise<FriendOutcome> {
  const { ok, status, data } = await askAsUser(path, body);
  if (ok) void presenceHeartbeat();
  return { ok, status, error: ok ? null : readText(data?.error) || null };
}

export const sendFriendRequest = (email: string): Promise<FriendOutcome> =>
  tellService('/v1/friends/request', { email });

async function changeFriend(path: string, friendId: string, change: (friend: FriendRecord) => FriendRecord[]) {
  const outcome = await tellService(path, { friendId });
  if (outcome.ok) {
    state.friends = state.friends.flatMap((friend) => (friend.id === friendId ? change(friend) : friend));
    friendEvents.change.tell();
  }
  return outcome;
}

export const acceptFriend = (friendId: string): Promise<FriendOutcome> =>
  changeFriend('/v1/friends/accept', friendId, (friend) => [{ ...friend, status: 'accepted' }]);

/** Also withdraws a request of the user. */
export const declineFriend = (friendId: string): Promise<FriendOutcome> =>
  changeFriend('/v1/friends/decline', friendId, () => []);

export const removeFriend = (friendId: string): Promise<FriendOutcome> =>
  changeFriend('/v1/friends/remove', friendId, () => []);

type InvitedSession = { code: string; transport: string; bridgeUrl: string | null };

export const sendSyncInvite = (friendId: string, session: InvitedSession): Promise<FriendOutcome> =>
  tellService('/v1/sync/invite', { friendId, ...session });

export async function consumeSyncInvite(id: string): Promise<FriendOutcome> {
  const outcome = await tellService(`/v1/sync/invite/${encodeURIComponent(id)}/consume`);
  if (outcome.ok) {
    state.invites = state.invites.filter((invite) => invite.id !== id);
    friendEvents.change.tell();
  }
  return outcome;
}

// Polling

export async function presenceHeartbeat(): Promise<void> {
  const { run } = state;
  if (!run) return;
  if (run.isAsking) {
    run.isOverdue = true;
    return;
  }
  const hasToken = isSignedIn() && sessionToken() !== run.refusedToken;
  if (hasToken && isOnline() && !document.hidden) {
    run.isAsking = true;
    const { ok, status, data } = await askAsUser('/v1/presence/heartbeat');
    run.isAsking = false;
    if (state.run !== run) return; // another user's
    if (status === 401) run.refusedToken = sessionToken();
    if (ok && data) takeLists(run, data);
  }
  friendEvents.change.tell();
  schedulePresencePoll(run.isOverdue ? 0 : undefined);
  run.isOverdue = false;
}

function takeLists(run: Run, data: Record<string, unknown>): void {
  state.friends = readFriends(data.friends);
  state.invites = readInvites(data.invites);
  state.fetchedAt = Date.now();
  const { friends, invites, fetchedAt } = state;
  kvStore.setItem(cacheKey, { user: currentUser(), friends, fetchedAt }).catch(() => {}); // the next answer tries again

  const news = run.known && diffFriendChanges(run.known, friends);
  run.known = friends;
  for (const friend of news?.requests ?? []) friendEvents.request.tell(friend);
  for (const friend of news?.accepted ?? []) friendEvents.accepted.tell(friend);
  for (const invite of invites) {
    if (!run.announced.has(invite.id)) friendEvents.invite.tell(invite);
    run.announced.add(invite.id);
  }
}

export function schedulePresencePoll(delay = state.isPanelOpen ? periodInSight : period): void {
  clearTimeout(state.timer);
  if (state.run) state.timer = setTimeout(presenceHeartbeat, delay);
}

const pollNow = (): void => schedulePresencePoll(0);

export function startFriendsPolling(): void {
  if (state.run || !accountApiBase()) return;
  state.run = { announced: new Set(), isAsking: false, isOverdue: false };
  void presenceHeartbeat();
}

export function stopFriendsPolling(): void {
  clearTimeout(state.timer);
  state.run = null;
}

export function setFriendsPanelOpen(isOpen: boolean): void {
  if (state.isPanelOpen === isOpen) return;
  state.isPanelOpen = isOpen;
  pollNow();
}

function forgetFriends(): void {
  stopFriendsPolling();
  Object.assign(state, { friends: [], invites: [], fetchedAt: null });
  friendEvents.change.tell();
}

/** Nothing of them stays on the device. */
export function clearFriends(): void {
  forgetFriends();
  kvStore.removeItem(cacheKey).catch(() => {}); // it shows to nobody but this user
}

/** Another user's list is left alone, and so is one that is older than an answer. */
async function loadCache(): Promise<void> {
  const user = currentUser();
  const cached = await kvStore.getItem<{ user: unknown; friends: unknown; fetchedAt: unknown }>(cacheKey);
  if (!user || cached?.user !== user || currentUser() !== user || state.fetchedAt !== null) return;
  state.friends = readFriends(cached.friends);
  state.fetchedAt = Number(cached.fetchedAt) || null;
  friendEvents.change.tell();
}

function followAccount(change: AccountChange): void {
  if (change === 'signed-out') clearFriends();
  if (change === 'expired') stopFriendsPolling();
  if (change === 'renewed') pollNow();
  if (change !== 'signed-in') return;
  forgetFriends();
  loadCache().catch(() => {}); // the service tells them anew
  startFriendsPolling();
}

export function initFriends(): void {
  accountListeners.add(followAccount);
  document.addEventListener('visibilitychange', () => !document.hidden && pollNow());
  for (const event of ['online', 'offline']) window.addEventListener(event, pollNow);
  if (isSignedIn()) followAccount('signed-in');
}
