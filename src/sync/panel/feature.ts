/** Team Sync: joining a session, and who is there. The session itself runs from the start of the app. */
import { redrawPosition } from '../../location/follow/position-layer';
import { teamEvents } from '../links/team-events';
import { followTeam } from './team-sync-panel';

export { leaveTeamSession as leaveSyncSession } from '../session/team-session';
export { discoverSyncBridge } from './find-bridge';
export {
  checkSyncCode,
  joinSyncSession,
  randomSyncCode,
  selectQuickMode,
  selectSyncTeam,
  selectSyncTransport,
  toggleSyncAdvanced,
} from './join-form';
export { connectSyncATAK, connectSyncATAKSerial, disconnectSyncATAK } from './links/atak';
export { connectSyncDrone, connectSyncDroneSerial, disconnectSyncDrone } from './links/drones';
export { connectMeshRadio, disconnectMeshRadio } from './links/mesh-radio';
export { toggleLocalTakMesh } from './links/nearby-tak';
export { connectSyncTAK, disconnectSyncTAK, onSyncTakChoiceChange } from './links/tak-server';
export { clearStaleContacts } from './peer-list';
export {
  cancelSyncScan,
  closeSyncQR,
  copySyncCode,
  scanSyncCode,
  shareSyncCode,
  showSyncQR,
} from './session-code';
export { closeTeamSyncPanel, openMeshtasticRadio, openTeamSyncPanel } from './team-sync-panel';

export function start(): void {
  followTeam();
  teamEvents.status.add(redrawPosition); // the user's name stands below it while a session runs
}
