/** Starts Team Sync, once the map and its items are there. */
import { APP_VERSION } from '../core/app-version';
import { attempt } from '../core/error-log';
import { settings } from '../core/settings/settings';
import { findTeamColor, teamColorHex } from '../core/settings/team-colors';
import * as steps from './sync-hooks';
import { teamCallbacks } from './team-callbacks';

/**
 * Only the first step is awaited. The others are started in order, without waiting for any work
 * that they leave running.
 */
export async function joinTeam(): Promise<void> {
  await attempt('team-sync', () => steps.initTeamSync(teamCallbacks));
  steps.renderTeamSelect();
  // Comes before the session is restored, with Cyan when the setting names no known colour.
  steps.setSyncTeam(findTeamColor(settings.takTeam)?.name ?? 'Cyan', teamColorHex(settings.takTeam));
  steps.restoreLastSyncSession();
  steps.autoConnectAtakBridge();
  steps.setTakAppVersion(APP_VERSION);
  steps.applyLocalTakNetworkSetting();
}
