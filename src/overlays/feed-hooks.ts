/** The loaders that fill the overlays of public data. Until they are part of the app, these overlays stay empty. */
import { hook } from '../core/hook';

const nothing = (): void => {};

export const loadEarthquakes = hook('loadEarthquakes', nothing);
export const loadWildfirePerimeters = hook('loadWildfirePerimeters', nothing);
/** `force` loads even when it was asked for a moment ago. */
export const loadFireHotspots = hook('loadFireHotspots', (_force: boolean): void => {});
export const loadReservations = hook('loadReservations', nothing);
export const loadHuntUnits = hook('loadHuntUnits', nothing);
export const loadAvalancheForecast = hook('loadAvalancheForecast', nothing);
