/** What locating calls of the features above it. */
import type { LatLng } from '../core/geo/lat-lng';
import { hook } from '../core/hook';
import { pageAction } from '../ui/page-actions';

/** The user's name in the team, while something is shared with one. When that changes, call `redrawPosition`. */
export const getSharedDisplayName = hook((): string => '');

export const showMeasureProfile = pageAction<[line: LatLng[]]>('showMeasureProfile');
