/** What locating calls of the features above it. */
import type { LatLng } from '../core/geo/lat-lng';
import { hook } from '../core/hook';
import { pageAction } from '../ui/page-actions';

// Team Sync
export const setOwnSyncPosition = hook((_lat: number, _lng: number, _heading: number | null): void => {});
export const clearOwnSyncPosition = hook((): void => {});
/** The team panel says so while the own position is unknown. */
export const updateSyncGpsNotice = hook((): void => {});
/** The user's name in the team, while something is shared with one. When that changes, call `redrawPosition`. */
export const getSharedDisplayName = hook((): string => '');
/** Frees the serial port, which the Android shell has for one link at a time. */
export const disconnectDroneLinks = hook(async (): Promise<void> => {});

// Plugins
export type PluginPosition = {
  lat: number;
  lon: number;
  altitude?: number;
  accuracy?: number;
  heading?: number;
  speed?: number;
  source: string;
};
export const tellPluginsOfPosition = hook((_position: PluginPosition): void => {});

// Terrain
export const showMeasureProfile = pageAction<[line: LatLng[]]>('showMeasureProfile');
