/**
 * What map items call of the features above them. Buttons and menu entries of features that the app doesn't have are
 * hidden: ask `exists`.
 */
import type { Feature } from 'geojson';
import type { LatLng } from '../../core/geo/lat-lng';
import { hook } from '../../core/hook';
import { settings } from '../../core/settings/settings';
import { pageAction } from '../../ui/page-actions';
import type { TakIdentity } from './assignments';
import type { MapObject } from './map-object';

// The tool in use takes the map from these
export const endMarkerMove = hook((): void => {});
/** The map goes back to where the user had it, unless that doesn't show the place. */
export const endAreaSelection = hook((_place?: LatLng): void => {});

// Team Sync
/** Who the user is for their team. `Unknown` is the callsign of users who have not chosen one. */
export const getOwnTakIdentity = hook((): TakIdentity => ({ callsign: 'Unknown', team: settings.takTeam || 'Cyan' }));
/** A sentence for questions about the whole map, while changes of it reach a team. Else empty. */
export const teamWarning = hook((): string => '');

// The account
/** The same for the user's other devices. */
export const accountWarning = hook((): string => '');
/** Ends when the items have come that are on their way here from the account, or when that fails. */
export const untilPulled = hook(async (): Promise<void> => {});

// Navigation, tracks and terrain
export const navigateToPoint = pageAction<[point: LatLng, name: string]>('navigateToPoint');
export const navigateAlongLine = pageAction<[points: LatLng[], name: string]>('navigateAlongLine');
export const openDirectionsTo = pageAction<[lat: number, lng: number, name: string]>('openDirectionsTo');
export const startTrackRecording = pageAction('startTrackRecording');
export const showPointInfo = pageAction<[point: LatLng]>('showPointInfo');
export type ProfiledLine = { points: LatLng[]; name: string; startedAt?: number | null; endedAt?: number | null };
export const showElevationProfile = pageAction<[line: ProfiledLine]>('showElevationProfile');

// Export and printing
/** Null for a kind that has no GeoJSON form. */
export const objectToGeoJsonFeature = pageAction<[item: MapObject], Feature | null>('objectToGeoJsonFeature');
export type AssignmentPrintContext = {
  title: string;
  periodName(item: MapObject): string;
  cluesFor(item: MapObject): MapObject[];
};
export const printAssignments = pageAction<[items: MapObject[], context: AssignmentPrintContext]>('printAssignments');
export const printIcs204 =
  pageAction<[items: MapObject[], period: string, cluesFor: AssignmentPrintContext['cluesFor']]>('printIcs204');
