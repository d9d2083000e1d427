/** The moment for which sun and shade are shown: one of the user's choice, or now. */
import { formatDate } from '../../core/i18n/locale-formatting';
import { settings } from '../../core/settings/settings';

/** In milliseconds since 1970. */
export const currentSunTime = (): number => {
  const { sunShadeTime } = settings;
  return typeof sunShadeTime === 'number' && Number.isFinite(sunShadeTime) ? sunShadeTime : Date.now();
};

export const sunShadeTimeLabel = (): string =>
  formatDate(currentSunTime(), { month: 'short', day: 'numeric', hour: '2-digit', minute: '2-digit' });
