/** A session turns GPS on, since the others want to see the user. It leaves off what the user has turned off. */
import { setFollowModes } from '../../location/follow/follow-modes';
import { gps, gpsOffListeners, positionListeners } from '../../location/position/gps-state';
import { startLocationWatch } from '../../location/position/position-watch';
import { queryPermissionStates } from '../../ui/permissions/permission-states';
import { loadSavedSession, saveSyncSession } from './saved-session';
import { isTeamSyncConnected } from './team-session';

/** After a press: the device may ask for the permission. */
export function sharePosition(): void {
  if (gps.gpsMode !== 'off') return;
  gps.gpsMode = 'locked';
  setFollowModes({ isFollowing: true });
  void startLocationWatch();
}

/** Without a press, nothing may ask the user. */
export async function sharePositionAgain(): Promise<void> {
  if (loadSavedSession()?.isGpsOff) return;
  const { location } = await queryPermissionStates();
  if (location === 'granted') sharePosition();
}

function noteGps(isGpsOff: boolean): void {
  const saved = loadSavedSession();
  if (saved && isTeamSyncConnected() && saved.isGpsOff !== isGpsOff) saveSyncSession({ ...saved, isGpsOff });
}

export function rememberGpsChoice(): void {
  gpsOffListeners.add((isChoice) => isChoice && noteGps(true));
  positionListeners.add((_fix, isFirst) => isFirst && noteGps(false));
}
