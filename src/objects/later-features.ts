/**
 * What map items call of features that aren't part of the app yet. A feature that arrives connects its hook.
 * Until then its buttons and menu entries are hidden: ask `isConnected`.
 */
import type { Feature } from 'geojson';
import type { LatLng } from '../core/geo/lat-lng';
import { hook } from '../core/hook';
import { settings } from '../core/settings/settings';
import type { TakIdentity } from './store/assignments';
import type { MapObject, ObjectId } from './store/map-object';

// The tool in use takes the map from these
export const endMarkerMove = hook((): void => {});
export const endAreaSelection = hook((): void => {});

// Team Sync, TAK links, cloud sync and plugins
export const sendObjectToTeam = hook((_item: MapObject): void => {});
export const sendDeleteToTeam = hook((_id: ObjectId): void => {});
/** Who the user is for their team. `Unknown` is the callsign of users who have not chosen one. */
export const getOwnTakIdentity = hook((): TakIdentity => ({ callsign: 'Unknown', team: settings.takTeam || 'Cyan' }));
export const nudgeCloudSync = hook((): void => {});
export const tellPluginsOfItems = hook((): void => {});

// Navigation, tracks and terrain
export const navigateToPoint = hook((_point: LatLng, _name: string): void => {});
export const navigateAlongLine = hook((_points: LatLng[], _name: string): void => {});
export const openDirectionsTo = hook((_lat: number, _lng: number, _name: string): void => {});
export const startTrackRecording = hook((): void => {});
export const showPointInfo = hook((_point: LatLng): void => {});
export type ProfiledLine = { points: LatLng[]; name: string; startedAt?: number | null; endedAt?: number | null };
export const showElevationProfile = hook((_line: ProfiledLine): void => {});

// Export and printing
/** Null for a kind that has no GeoJSON form. */
export const objectToGeoJsonFeature = hook((_item: MapObject): Feature | null => null);
export type AssignmentPrintContext = {
  title: string;
  periodName(item: MapObject): string;
  cluesFor(item: MapObject): MapObject[];
};
export const printAssignments = hook(
  async (_items: MapObject[], _context: AssignmentPrintContext): Promise<void> => {},
);
export const printIcs204 = hook(
  async (_items: MapObject[], _period: string, _cluesFor: AssignmentPrintContext['cluesFor']): Promise<void> => {},
);
