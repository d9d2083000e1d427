/** The moment for which sun and shade are shown: one of the user's choice, or when they were put on the map. */
import { formatDate } from '../../core/i18n/locale-formatting';
import { settings } from '../../core/settings/settings';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';

const minute = 60_000; // ms

/** `time` in milliseconds since 1970. */
export const sunShadeMode = (time: number): string => `sun-${Math.round(time / minute)}`;

/** Null for other modes. */
export const sunTimeOfMode = (mode = ''): number | null =>
  mode.startsWith('sun-') ? Number.parseInt(mode.slice(4), 10) * minute : null;

/** In milliseconds since 1970. */
export const chosenSunTime = (): number => {
  const { sunShadeTime } = settings;
  return typeof sunShadeTime === 'number' && Number.isFinite(sunShadeTime) ? sunShadeTime : Date.now();
};

/** That of the map, which stands still while the clock goes on. */
export function shownSunTime(): number {
  const options = overlayLayers.get('sunShade')?.options;
  return (options && 'computeMode' in options && sunTimeOfMode(options.computeMode)) || chosenSunTime();
}

export const sunShadeTimeLabel = (): string =>
  formatDate(shownSunTime(), { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' });
