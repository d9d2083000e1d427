/** Elevations as text. */
import { formatNumber } from '../i18n/locale-formatting';
import { translateText } from '../i18n/translation';
import { settings } from '../settings/settings';

export const feetPerMetre = 3.28084;

/** In the user's unit alone. */
export const formatElevation = (metres: number): string =>
  settings.elevUnit === 'm' ? `${Math.round(metres)} m` : `${Math.round(metres * feetPerMetre)} ft`;

/** In both units, the user's first. */
export function formatElevationBoth(metres: number): string {
  const [m, ft] = [metres, metres * feetPerMetre].map((value) => formatNumber(Math.round(value)));
  return settings.elevUnit === 'm'
    ? translateText('{v} m / {v2} ft', { v: m, v2: ft })
    : translateText('{v} ft / {v2} m', { v: ft, v2: m });
}
