/** What start-up and the team's callbacks call of Team Sync, the TAK links and cloud sync, as `start-hooks` does. */
import { hook } from '../core/hook';
import type { MapObject } from '../objects/store/map-object';

/**
 * Shared by the hooks that take no arguments. Whoever provides the real function connects it, as
 * `wiring.ts` does with its own hooks.
 */
const nothing = (): void => {};

/**
 * Every field may be missing, so a reader has to check for a position before using it.
 */
export type TeamNotice = { title?: string; text?: string; lat?: number; lon?: number; tag?: string };
export type CotDetection = { cot_type?: string; score?: number; callsign?: string; lat?: number; lon?: number };

/**
 * Handed to Team Sync by `joinTeam`. Only `getAllObjects` returns data, the others just report an
 * event. What is typed `unknown` has no promised shape and must be checked before its fields are
 * read.
 */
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

export const initTeamSync = hook((_callbacks: TeamSyncHostCallbacks): void => {});
export const renderTeamSelect = hook(nothing);
/**
 * Takes the name and the hex value of the colour, which `joinTeam` looks up separately from the
 * same setting.
 */
export const setSyncTeam = hook((_name: string, _color: string): void => {});
export const restoreLastSyncSession = hook(nothing);
export const autoConnectAtakBridge = hook(nothing);
export const setTakAppVersion = hook((_version: string): void => {});
export const applyLocalTakNetworkSetting = hook(nothing);
export const renderSyncLists = hook(nothing);
export const renderSyncStatus = hook(nothing);
export const renderRadioStatus = hook(nothing);
export const publishUasGeometry = hook((_items: unknown[]): void => {});
export const receiveChatMessage = hook((_message: unknown): void => {});
export const showSyncNotice = hook((_notice: TeamNotice, _onTap?: () => void): void => {});
