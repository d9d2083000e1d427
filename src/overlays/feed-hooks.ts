/** The loaders that fill the overlays of public data. Until they are part of the app, these overlays stay empty. */
import { hook } from '../core/hook';

const nothing = (): void => {};

export const loadEarthquakes = hook(nothing);
export const loadWildfirePerimeters = hook(nothing);
/** `force` loads even when it was asked for a moment ago. */
export const loadFireHotspots = hook((_force: boolean): void => {});
export const loadReservations = hook(nothing);
export const loadHuntUnits = hook(nothing);
export const loadAvalancheForecast = hook(nothing);
