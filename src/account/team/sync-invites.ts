/** Friends invite each other into the session of Team Sync that they are in. */
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { settings } from '../../core/settings/settings';
import { findTeamColor, teamColors } from '../../core/settings/team-colors';
import { isOnThisDevice } from '../../sync/links/link-address';
import { OvertakenError } from '../../sync/links/link-list';
import { restoreLastSyncSession } from '../../sync/session/resume';
import { loadSavedSession } from '../../sync/session/saved-session';
import { sharePosition } from '../../sync/session/share-position';
import { getSessionCode, getSyncTransport, joinTeamSession, type SyncTransport } from '../../sync/session/team-session';
import { pageAction } from '../../ui/page-actions';
import { showToast } from '../../ui/toasts';
import { getAccountState } from '../session/account-state';
import { consumeSyncInvite, getSyncInvites, sendSyncInvite } from './presence';

/**
 * The panel is reached by the name of its action, not by an import of its module.
 */
const closeTeamPanel = pageAction('closeTeamPanel');

/** The code of the session to which each friend was invited. */
const state = moduleState(() => ({ invited: new Map<string, string>() }));

/**
 * An invitation counts only for the session it was sent for. A friend invited under code "A" shows
 * as invited while the user is in "A", and as not invited after a move to "B" or out of any
 * session.
 */
export const isInvited = (friendId: string): boolean => {
  const code = getSessionCode();
  return code !== null && state.invited.get(friendId) === code;
};

/**
 * The drone link is refused before the code is looked at, so that its user gets the advice that
 * fits. Every refusal returns before anything is sent or remembered.
 */
export async function inviteFriendToSync(friendId: string): Promise<void> {
  const [code, transport] = [getSessionCode(), getSyncTransport()];
  if (transport === 'mavlink') {
    showToast(translateText('A drone link has no room to invite anyone into — start a Team Sync session first'), {
      type: 'warn',
    });
    return;
  }
  if (!code) {
    showToast(translateText('Start a Team Sync session first, then invite'), { type: 'warn' });
    return;
  }
  // An empty address becomes null too, so the check below and the invitation know just one form of
  // "no relay".
  const bridgeUrl = loadSavedSession()?.bridgeUrl || null;
  // An address on this device would lead the friend's device to itself, so the invitation could
  // not work.
  if (transport === 'lan' && bridgeUrl && isOnThisDevice(bridgeUrl)) {
    const advice = translateText(
      "Nobody else can reach {address}. Join the session by the relay's address in your network, then invite.",
      { address: bridgeUrl },
    );
    showToast(advice, { type: 'warn', duration: 9000 });
    return;
  }
  // The code was read before this wait. If the session changes meanwhile, the old code is
  // remembered and `isInvited` stays false for the new session. A refused sending is not
  // remembered, so the friend can be invited again.
  const { ok } = await sendSyncInvite(friendId, { code, transport, bridgeUrl });
  if (ok) state.invited.set(friendId, code);
  else showToast(translateText('Could not send that invite'), { type: 'error' });
}

export async function acceptSyncInvite(id: string): Promise<void> {
  // The list is read at the moment of the tap, as the invite may have gone since it was drawn.
  const invite = getSyncInvites().find((candidate) => candidate.id === id);
  if (!invite) {
    showToast(translateText('That invite has expired'), { type: 'warn' });
    return;
  }
  const { code, transport, bridgeUrl } = invite;
  const team = findTeamColor(settings.takTeam) ?? teamColors[0];
  // An empty callsign also becomes "Member", which `??` would let through.
  const name = getAccountState().callsign || 'Member';
  try {
    await joinTeamSession({
      code,
      transport: transport as SyncTransport, // others are refused
      bridgeUrl,
      name,
      role: 'Member',
      color: team.color,
      team: team.name,
    });
  } catch (error) {
    // This error ends the attempt quietly: nothing is restored and no message is shown.
    if (error instanceof OvertakenError) return;
    void restoreLastSyncSession(); // the user stays in their team
    const reason = errorText(error) ? translateText(errorText(error)) : translateText('unknown error');
    showToast(translateText('Could not join: {error}', { error: reason }), { type: 'error' });
    return;
  }
  // Reached only after a successful join, as each path through the catch returns. A failed attempt
  // therefore does not use up the invite.
  sharePosition();
  void consumeSyncInvite(id);
  void closeTeamPanel();
}
