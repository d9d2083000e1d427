/** Starts Team Sync, once the map and its items are there. */
import { attempt } from '../core/error-log';
import { settings } from '../core/settings/settings';
import { findTeamColor, teamColorHex } from '../core/settings/team-colors';
import { followChat } from './chat/receive-chat';
import { settleOwnPeerId } from './links/peer-id';
import { startSendingToTeam } from './links/send-to-team';
import { restoreLastSyncSession, resumeWithPage } from './session/resume';
import { rememberGpsChoice } from './session/share-position';
import { setSyncTeam } from './session/team-session';
import { autoConnectAtakBridge } from './tak/auto-connect';
import { isLocalTakNetworkSupported } from './tak/local-network';

export async function initTeamSync(): Promise<void> {
  await settleOwnPeerId();
  setSyncTeam(findTeamColor(settings.takTeam)?.name ?? 'Cyan', teamColorHex(settings.takTeam));
  startSendingToTeam();
  followChat();
  rememberGpsChoice();
  resumeWithPage();
  void restoreLastSyncSession();
  void autoConnectAtakBridge();
  if (isLocalTakNetworkSupported()) {
    void attempt('local-mesh', async () => (await import('./tak/local-start')).startLocalTak());
  }
}
