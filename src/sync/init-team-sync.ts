/** Starts Team Sync, once the map and its items are there. */
import { APP_VERSION } from '../core/app-version';
import { settings } from '../core/settings/settings';
import { findTeamColor, teamColorHex } from '../core/settings/team-colors';
import { followChat } from './chat/receive-chat';
import { startSendingToTeam } from './links/send-to-team';
import { restoreLastSyncSession, resumeWithPage } from './session/resume';
import { rememberGpsChoice } from './session/share-position';
import { setSyncTeam } from './session/team-session';
import * as steps from './sync-hooks';
import { autoConnectAtakBridge } from './tak/auto-connect';

export function initTeamSync(): void {
  setSyncTeam(findTeamColor(settings.takTeam)?.name ?? 'Cyan', teamColorHex(settings.takTeam));
  startSendingToTeam();
  followChat();
  rememberGpsChoice();
  resumeWithPage();
  void restoreLastSyncSession();
  void autoConnectAtakBridge();
  steps.setTakAppVersion(APP_VERSION);
  steps.applyLocalTakNetworkSetting();
}
