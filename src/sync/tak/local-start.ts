/** Joins the local TAK network, and leaves it, as the setting says. Only where the shell around the page can do it. */
import { attempt } from '../../core/error-log';
import { settings } from '../../core/settings/settings';
import { forgetPlace } from '../links/outbox';
import { defaultCallsign } from '../session/callsign';
import { isNamed, teamSyncIdentity } from '../session/identity';
import './local-devices';
import { localNetworkPlace, startLocalTakNetwork, stopLocalTakNetwork } from './local-network';
import { followPresence } from './presence';
import './receive-local';

export async function applyLocalTakNetworkSetting(): Promise<void> {
  if (!settings.localTakMesh) {
    forgetPlace(localNetworkPlace);
    return stopLocalTakNetwork();
  }
  if (!isNamed(teamSyncIdentity.name)) teamSyncIdentity.name = defaultCallsign();
  await attempt('local-mesh', startLocalTakNetwork, 'warn');
}

export function startLocalTak(): void {
  followPresence();
  void applyLocalTakNetworkSetting();
}
