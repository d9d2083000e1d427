/** What the device itself tells of the team, such as in Android's notification that keeps the app running. */
import { moduleState } from '../../core/module-state';
import { getTakServerStatus } from '../links/link-hooks';
import { teamEvents } from '../links/team-events';
import { listSyncPeers } from '../session/peers';
import { getSyncStatus } from '../session/team-session';
import { isLocalTakNetworkOpen, takMesh } from './local-network';
import { ownTakUid } from './own-tak';

const state = moduleState(() => ({ published: '' }));

/** In English, as the shells show it. */
function describeTeam(): string {
  const { connected, code, peers } = getSyncStatus();
  const parts = [
    connected && ['Team Sync', code].filter(Boolean).join(' '),
    connected && peers > 0 && `${peers} ${peers === 1 ? 'teammate' : 'teammates'}`,
    isLocalTakNetworkOpen() && 'Nearby TAK on',
    getTakServerStatus() === 'open' && 'TAK server',
  ];
  return parts.filter(Boolean).join(' · ');
}

function publishPresence(): void {
  const live = listSyncPeers().filter(({ frozen }) => !frozen);
  const presence = {
    detail: describeTeam(),
    selfUid: ownTakUid(),
    peers: live.map(({ peerId }) => peerId),
    keepAlive: getSyncStatus().connected,
  };
  const text = JSON.stringify(presence);
  if (text === state.published) return;
  state.published = text;
  takMesh()
    ?.presence(presence)
    .catch(() => {}); // it is a help only
}

export function followPresence(): void {
  teamEvents.status.add(publishPresence);
  teamEvents.peers.add(publishPresence);
  publishPresence();
}
