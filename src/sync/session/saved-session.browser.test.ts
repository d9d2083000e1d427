import { beforeEach, expect, test } from 'vitest';
import { gps, positionListeners } from '../../location/position/gps-state';
import { turnGpsOff } from '../../location/position/position-watch';
import { fakeRelay } from '../../testing/fake-relay';
import { fakeGeolocation } from '../../testing/geolocation';
import { removeSmallMap, showSmallMap } from '../../testing/small-map';
import { loadSavedSession, saveSyncSession } from './saved-session';
import { rememberGpsChoice, sharePositionAgain } from './share-position';
import { getSessionCode, joinTeamSession, leaveWithOtherTabs } from './team-session';

beforeEach(async () => {
  const relay = fakeRelay();
  const joining = joinTeamSession({ name: 'Bob', code: 'FIRST', transport: 'lan', bridgeUrl: 'ws://a' });
  await expect.poll(() => relay.sockets.length).toBe(1);
  relay.accept();
  await joining;
});

test('what the user leaves in one tab ends in the others, which keep the session joined there since', () => {
  leaveWithOtherTabs();
  const next = { ...loadSavedSession(), code: 'SECOND' } as NonNullable<ReturnType<typeof loadSavedSession>>;
  saveSyncSession(next); // as the other tab does
  window.dispatchEvent(new StorageEvent('storage', { key: 'quarlith_sync_session', newValue: null }));
  expect(getSessionCode()).toBeNull();
  expect(loadSavedSession()).toMatchObject({ code: 'SECOND' });
});

test('GPS stays off in a session only when the user has turned it off, not the device', () => {
  rememberGpsChoice();
  gps.gpsMode = 'locked';
  turnGpsOff();
  expect(loadSavedSession()).toMatchObject({ isGpsOff: false });
  turnGpsOff(true);
  expect(loadSavedSession()).toMatchObject({ isGpsOff: true });
  positionListeners.tell({} as never, true);
  expect(loadSavedSession()).toMatchObject({ isGpsOff: false });
});

test.each([false, true])(
  'a session that comes back turns GPS on, and leaves a map that was moved (%s)',
  async (isMoved) => {
    const map = await showSmallMap();
    fakeGeolocation();
    if (isMoved) map.jumpTo({ center: [9, 47] });
    await sharePositionAgain();
    expect([gps.gpsMode, gps.isFollowing]).toEqual(['locked', !isMoved]);
    turnGpsOff();
    removeSmallMap();
  },
);
