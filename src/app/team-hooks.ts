/** What start-up and the team's callbacks call of Team Sync, the TAK links and cloud sync, as `start-hooks` does. */
import { hook } from '../core/hook';
import type { MapObject } from '../objects/store/map-object';

const nothing = (): void => {};

export type TeamNotice = { title?: string; text?: string; lat?: number; lon?: number; tag?: string };
export type CotDetection = { cot_type?: string; score?: number; callsign?: string; lat?: number; lon?: number };

export type TeamSyncHostCallbacks = {
  getAllObjects(): readonly MapObject[];
  onObjectReceived(record: unknown, source: string): void;
  onObjectDeleted(id: string, source: string): void;
  onPeersChange(): void;
  onStatusChange(): void;
  onDroneJoin(id: string): void;
  onUasGeometry(items: unknown[]): void;
  onChatMessage(message: unknown): void;
  onNotice(notice: TeamNotice): void;
  onRadioState(): void;
  onOwnTraffic(frame: unknown): void;
  onCotDetection(detection: CotDetection): void;
};

export const initTeamSync = hook('initTeamSync', (_callbacks: TeamSyncHostCallbacks): void => {});
export const renderTeamSelect = hook('renderTeamSelect', nothing);
export const setSyncTeam = hook('setSyncTeam', (_name: string, _color: string): void => {});
export const restoreLastSyncSession = hook('restoreLastSyncSession', nothing);
export const autoConnectAtakBridge = hook('autoConnectAtakBridge', nothing);
export const setTakAppVersion = hook('setTakAppVersion', (_version: string): void => {});
export const applyLocalTakNetworkSetting = hook('applyLocalTakNetworkSetting', nothing);
export const renderSyncLists = hook('renderSyncLists', nothing);
export const renderSyncStatus = hook('renderSyncStatus', nothing);
export const renderRadioStatus = hook('renderRadioStatus', nothing);
export const publishUasGeometry = hook('publishUasGeometry', (_items: unknown[]): void => {});
export const receiveChatMessage = hook('receiveChatMessage', (_message: unknown): void => {});
export const showSyncNotice = hook('showSyncNotice', (_notice: TeamNotice, _onTap?: () => void): void => {});
