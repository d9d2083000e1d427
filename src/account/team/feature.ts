/** The people that the user works with. */
import { announceFriendNews } from './friend-notices';
import { clearFriends, initFriends, startFriendsPolling, stopFriendsPolling } from './presence';
import { followFriends } from './team-panel';

export {
  acceptFriendRequest,
  addFriendByEmail,
  declineFriendRequest,
  removeFriendConfirm,
} from './friends-tab';
export { exportTeamCSV, exportTeamJSON, importTeamFile } from './roster-files';
export { closeTeamForm, editTeamMember, openTeamAddForm, saveTeamMember } from './roster-form';
export { deleteTeamMember, filterTeam } from './roster-tab';
export { acceptSyncInvite, inviteFriendToSync } from './sync-invites';
export { closeTeamPanel, openTeamPanel, switchTeamTab } from './team-panel';

export function start(): void {
  followFriends();
  announceFriendNews();
  initFriends();
  // For support and the native shells
  Object.assign(globalThis, {
    QuarlFriends: { startPolling: startFriendsPolling, stopPolling: stopFriendsPolling, clearFriends },
  });
}
