/** The page actions of the offline maps. */
import { areaActions } from './areas/actions';
import { offlineMapActions } from './maps/actions';
import { tileActions } from './tiles/actions';

export const offlineActions = { ...offlineMapActions, ...areaActions, ...tileActions };
