import { APP_VERSION } from '../../core/app-version';
import { recordError } from '../../core/error-log';
import { settings } from '../../core/settings/settings';
import { findTeamColor, teamColorHex } from '../../core/settings/team-colors';
import { ensurePluginHost, initAccount, initExternalGnssHotplug, startCloudSync } from '../start-hooks';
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
  initAccount().catch((error) => recordError(error, 'account-restore'));
}

export async function joinTeam(): Promise<void> {
  try {
    const { teamCallbacks } = await import('./team-callbacks');
    initTeamSync(teamCallbacks);
  } catch (error) {
    recordError(error, 'team-sync');
  }
  renderTeamSelect();
  setSyncTeam(findTeamColor(settings.takTeam)?.name ?? 'Cyan', teamColorHex(settings.takTeam));
  restoreLastSyncSession();
  autoConnectAtakBridge();
  setTakAppVersion(APP_VERSION);
  applyLocalTakNetworkSetting();
}

export function startBackgroundServices(): void {
  startCloudSync();
  initExternalGnssHotplug();
  ensurePluginHost();
}
