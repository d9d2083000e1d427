/** The steps of the start of Team Sync and the TAK links, in their order. */
import { hook } from '../core/hook';
import type { TeamSyncHostCallbacks } from './team-callbacks';

const nothing = (): void => {};

export const initTeamSync = hook((_callbacks: TeamSyncHostCallbacks): void => {});
export const renderTeamSelect = hook(nothing);
export const setSyncTeam = hook((_name: string, _color: string): void => {});
export const restoreLastSyncSession = hook(nothing);
export const autoConnectAtakBridge = hook(nothing);
export const setTakAppVersion = hook((_version: string): void => {});
export const applyLocalTakNetworkSetting = hook(nothing);
