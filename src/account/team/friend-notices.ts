/** Tells the user what friends want, wherever they are in the app. */
import { translateText } from '../../core/i18n/translation';
import { teamEvents } from '../../sync/links/team-events';
import { notificationCenter } from '../../ui/notifications';
import { pageAction } from '../../ui/page-actions';
import { type FriendRecord, pendingFriendCount } from './friends';
import { friendEvents, getFriends, getSyncInvites } from './presence';

const openTeamPanel = pageAction<[tab: string]>('openTeamPanel');
const openFriends = () => openTeamPanel('friends');

function setTeamBadge(count: number): void {
  const badge = document.getElementById('teamBadge');
  if (badge) badge.textContent = count > 9 ? '9+' : count > 0 ? String(count) : '';
}

const nameOf = ({ callsign, email }: FriendRecord): string => callsign || email;

export function announceFriendNews(): void {
  friendEvents.change.add(() => setTeamBadge(pendingFriendCount(getFriends(), getSyncInvites())));
  friendEvents.request.add((friend) => {
    const v = nameOf(friend) || translateText('Someone');
    notificationCenter.add(translateText('{v} sent you a friend request', { v }), '', openFriends);
  });
  friendEvents.accepted.add((friend) => {
    const v = nameOf(friend) || translateText('Your friend');
    notificationCenter.add(translateText('{v} accepted your friend request', { v }), '', openFriends);
  });
  // A team waits: this one shows on every screen.
  friendEvents.invite.add(({ fromCallsign }) => {
    const title = translateText('{v} invited you to Team Sync', { v: fromCallsign || translateText('A teammate') });
    notificationCenter.add(title, '', openFriends);
    teamEvents.notice.tell({ title }, openFriends);
  });
}
