/** What the quick actions and the settings call of features that aren't part of the app yet. */
import type { LatLng } from '../core/geo/lat-lng';
import { hook } from '../core/hook';

const nothing = (): void => {};

// Location
export type LocationFix = { coords: { latitude: number; longitude: number; accuracy: number }; timestamp: number };
/** The latest position of the user. */
export const ownPosition = hook((): { getLatLng(): LatLng } | null => null);
export const getCurrentFix = hook(async (): Promise<LocationFix> => {
  throw new Error('this build has no location');
});
/** Says so when a thing, such as a "Marker", was placed at an old position. */
export const warnIfStaleFix = hook((_fix: LocationFix, _placed: string): void => {});
export const classifyLocationError = hook((_error: unknown): string => 'unknown');
export const showLocationProblem = hook((_reason: string): void => {});

// Saved maps
export type MapSnapshot = { objects: unknown[] };
export type SavedMap = {
  id: string;
  name: string;
  desc: string;
  savedAt: number;
  objectCount: number;
  data: MapSnapshot;
};
/** The list itself, changed in place. */
export const savedMaps = hook((): SavedMap[] => []);
export const snapshotMap = hook((): MapSnapshot => ({ objects: [] }));
export const persistSavedMaps = hook(async (): Promise<void> => {});
export const renderSavedMapsList = hook(nothing);
