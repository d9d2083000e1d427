/** Starts Team Sync, once the map and its items are there. */
import { attempt } from '../core/error-log';
import { settings } from '../core/settings/settings';
import { findTeamColor, teamColorHex } from '../core/settings/team-colors';
import type { CotRecord } from '../exchange/cot/cot-record';
import { followChat } from './chat/receive-chat';
import { settleOwnPeerId } from './links/peer-id';
import { teamEvents } from './links/team-events';
import { restoreLastSyncSession, resumeWithPage } from './session/resume';
import { startSendingToTeam } from './session/send-to-team';
import { rememberGpsChoice } from './session/share-position';
import { leaveWithOtherTabs, setSyncTeam } from './session/team-session';
import { autoConnectAtakBridge } from './tak/auto-connect';
import { isLocalTakNetworkSupported } from './tak/local-network';

/**
 * The peer id is awaited first, so nothing below starts before it is settled, or at all if that
 * fails. The team and the listeners are set up before the last session is restored.
 */
export async function initTeamSync(): Promise<void> {
  await settleOwnPeerId();
  setSyncTeam(findTeamColor(settings.takTeam)?.name ?? 'Cyan', teamColorHex(settings.takTeam));
  startSendingToTeam();
  // Added before a session can be restored, so that its first records already find a listener.
  teamEvents.cot.add(takeCot);
  followChat();
  rememberGpsChoice();
  resumeWithPage();
  leaveWithOtherTabs();
  // Neither this nor the steps below are awaited, so a slow network doesn't hold up the caller.
  void restoreLastSyncSession();
  void autoConnectAtakBridge();
  if (isLocalTakNetworkSupported()) {
    void attempt('local-mesh', async () => (await import('./tak/local-start')).startLocalTak());
  }
}

/** What TAK devices say is read by code that most sessions don't need. */
async function takeCot(record: unknown): Promise<void> {
  // The import is loaded with the first record and reused after that. The cast checks nothing at
  // run time.
  const { ingestCot } = await import('./tak/ingest');
  ingestCot(record as CotRecord, { source: 'session' });
}
