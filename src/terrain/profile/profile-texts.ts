/** Times and distances as profiles show them. */
import { feetPerMetre } from '../../core/geo/elevations';
import { formatDate, formatNumber } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import { html, nothing } from '../../ui/markup';

export { formatTravelTime as formatHours } from '../../core/geo/travel';

const milesPerMetre = 0.000621371;

/** Null when the time isn't known. */
export function formatDuration(ms: number): string | null {
  if (!Number.isFinite(ms) || ms < 0) return null;
  const seconds = Math.round(ms / 1000);
  const [h, m, s] = [Math.floor(seconds / 3600), Math.floor((seconds % 3600) / 60), seconds % 60];
  const twoDigits = (value: number): string => String(value).padStart(2, '0');
  if (h > 0) return `${h}h ${twoDigits(m)}m`;
  return m > 0 ? `${m}m ${twoDigits(s)}s` : `${s}s`;
}

/** Null unless it is a time. */
export const formatTrackTime = (time: unknown): string | null =>
  typeof time === 'number' && time > 0 && time <= 8.64e15
    ? formatDate(time, { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' })
    : null;

const whole = (value: number): string => formatNumber(Math.round(value));

/** In both units, the user's first. */
export function formatDistanceBoth(metres: number): string {
  const miles = metres * milesPerMetre;
  const imperial = miles >= 0.1 ? `${miles.toFixed(2)} mi` : `${whole(metres * feetPerMetre)} ft`;
  const metric = metres >= 1000 ? `${(metres / 1000).toFixed(2)} km` : `${whole(metres)} m`;
  return settings.distUnit === 'metric' ? `${metric} / ${imperial}` : `${imperial} / ${metric}`;
}

/** Says that the numbers below don't count all of the line; `missing` is the share that they leave out. */
export function missingNote(missing: number) {
  if (missing === 0) return nothing;
  const percent = Math.min(99, Math.max(1, Math.round(missing * 100)));
  const text = translateText('No elevation for {percent}% of the line: it can climb more than this.', { percent });
  return html`<p class="profile-missing">${text}</p>`;
}
