/** A session turns GPS on, since the others want to see the user. It leaves off what the user has turned off. */
import { setFollowModes } from '../../location/follow/follow-modes';
import { gps, gpsOffListeners, positionListeners } from '../../location/position/gps-state';
import { startLocationWatch } from '../../location/position/position-watch';
import { hasMapMoved } from '../../map/input/map-input';
import { queryPermissionStates } from '../../ui/permissions/permission-states';
import { changeSavedSession, loadSavedSession } from './saved-session';

/** After a press: the device may ask for the permission. */
export function sharePosition(isFollowing = true): void {
  if (gps.gpsMode !== 'off') return;
  gps.gpsMode = 'locked';
  setFollowModes(isFollowing ? { isFollowing } : {});
  void startLocationWatch();
}

/** Without a press, nothing may ask the user, or take the map from where they have moved it. */
export async function sharePositionAgain(): Promise<void> {
  if (loadSavedSession()?.isGpsOff) return;
  const { location } = await queryPermissionStates();
  if (location === 'granted') sharePosition(!hasMapMoved());
}

/** Also while the app is still on its way back to the session. */
function noteGps(isGpsOff: boolean): void {
  if (loadSavedSession()?.isGpsOff !== isGpsOff) changeSavedSession({ isGpsOff });
}

export function rememberGpsChoice(): void {
  gpsOffListeners.add((isChoice) => isChoice && noteGps(true));
  positionListeners.add((_fix, isFirst) => isFirst && noteGps(false));
}
