/*
 * Starts what works in the background once the app is up: the account, the team link, cloud sync
 * and the plugin host. `joinTeam` waits for Team Sync to get its callbacks before it calls the
 * other team hooks.
 */
import { APP_VERSION } from '../../core/app-version';
import { attempt } from '../../core/error-log';
import { settings } from '../../core/settings/settings';
import { findTeamColor, teamColorHex } from '../../core/settings/team-colors';
import { ensurePluginHost, initAccount, startCloudSync } from '../start-hooks';
import {
  applyLocalTakNetworkSetting,
  autoConnectAtakBridge,
  initTeamSync,
  renderTeamSelect,
  restoreLastSyncSession,
  setSyncTeam,
  setTakAppVersion,
} from '../team-hooks';

export function restoreAccount(): void {
  void attempt('account-restore', initAccount);
}

export async function joinTeam(): Promise<void> {
  await attempt('team-sync', async () => initTeamSync((await import('./team-callbacks')).teamCallbacks));
  renderTeamSelect();
  // A stored team that matches no known colour goes by the name Cyan.
  setSyncTeam(findTeamColor(settings.takTeam)?.name ?? 'Cyan', teamColorHex(settings.takTeam));
  restoreLastSyncSession();
  autoConnectAtakBridge();
  setTakAppVersion(APP_VERSION);
  applyLocalTakNetworkSetting();
}

export function startBackgroundServices(): void {
  startCloudSync();
  ensurePluginHost();
}
