import { beforeEach, expect, test, vi } from 'vitest';
import { gps } from '../../location/position/gps-state';
import { turnGpsOff } from '../../location/position/position-watch';
import { eventually } from '../../testing/eventually';
import { fakeRelay } from '../../testing/fake-relay';
import { settleOwnPeerId } from '../links/peer-id';
import { listSyncPeers, removeAllPeers } from './peers';
import { restoreLastSyncSession, resumeWithPage } from './resume';
import { loadSavedSession, saveLastSeen, saveSyncSession } from './saved-session';
import { rememberGpsChoice } from './share-position';
import { getSyncStatus, leaveTeamSession, setSyncTeam } from './team-session';

const minute = 60_000;

let relay: ReturnType<typeof fakeRelay>;

beforeEach(async () => {
  relay = fakeRelay();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await settleOwnPeerId();
  const identity = { name: 'Bob', role: 'Member', color: '#00ffff', team: 'Cyan' };
  saveSyncSession({ code: 'TEAM', transport: 'lan', bridgeUrl: 'ws://a', ...identity });
  saveLastSeen('TEAM', { peers: [{ peerId: 'pmember01', color: '#00ff00', lat: 46, lng: 8 }] });
  vi.useFakeTimers();
});

/** As after a start of the app, and after an invitation that failed. */
async function restore(): Promise<void> {
  removeAllPeers();
  void restoreLastSyncSession();
  await eventually(() => expect(listSyncPeers()).toMatchObject([{ frozen: true }]));
}

async function attemptsIn(time: number): Promise<number> {
  relay.sockets.length = 0;
  await vi.advanceTimersByTimeAsync(time);
  return relay.sockets.length;
}

const message = () => document.getElementById('qStatusBanner')?.textContent;

test('while a relay says nothing, the user hears of it after 20 s, and the session comes back with the relay', async () => {
  rememberGpsChoice();
  await restore();
  await attemptsIn(19_000);
  expect(message()).toBeUndefined();
  await attemptsIn(1000);
  expect(message()).toContain('Could not rejoin Team Sync');
  expect(await attemptsIn(20 * minute)).toBe(30);
  expect(message()).toBeUndefined();
  setSyncTeam('Red', '#ff0000');
  gps.gpsMode = 'locked';
  turnGpsOff(true);
  while ((await attemptsIn(1000)) === 0);
  relay.accept();
  await vi.advanceTimersByTimeAsync(100);
  expect(getSyncStatus()).toMatchObject({ connected: true, linkStatus: 'open' });
  expect(relay.take('hi')).toMatchObject([{ d: { name: 'Bob', team: 'Red' } }]);
  expect(loadSavedSession()).toMatchObject({ isGpsOff: true });
  relay.drop();
  expect(await attemptsIn(1000)).toBe(1); // by the link itself
});

test('a session is tried once at a time, also after failed invitations, until the user leaves it', async () => {
  for (let start = 0; start < 3; start++) {
    await restore();
    await attemptsIn(1.2 * minute);
  }
  expect(await attemptsIn(20 * minute)).toBe(30);
  await leaveTeamSession();
  expect(await attemptsIn(20 * minute)).toBe(0);
});

test('a session that comes back with a hidden page was never away for the user', async () => {
  resumeWithPage();
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  await restore();
  await attemptsIn(minute);
  hidden.mockReturnValue(false);
  document.dispatchEvent(new Event('visibilitychange'));
  await attemptsIn(1000);
  relay.accept();
  await attemptsIn(4000);
  expect([getSyncStatus().connected, message()]).toEqual([true, undefined]);
});
