/** The rows of the panel: a label, and what is so at the point. */
import { formatTime } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { html, nothing } from '../../ui/markup';
import {
  formatTemperature,
  readingIcon,
  summarizeWeather,
  type WeatherReading,
  weatherSubText,
} from '../conditions/current-weather';
import { formatTideHeight, formatTideTime, type TideForecast } from '../conditions/tides';

export const infoRow = (label: string, value: unknown, look = '') => html`
  <div class="pi-row"><span>${label}</span><strong class=${look}>${value}</strong></div>
`;

/** What stands in place of rows. */
export const infoNote = (text: string) => html`<p class="pi-note">${text}</p>`;

/** Such as "2h 5m". */
export function formatDuration(ms: number): string {
  // Written as a negation so that NaN, too, gives "0m", along with zero and negative spans.
  if (!(ms > 0)) return '0m';
  const minutes = Math.round(ms / 60_000);
  // The unit is chosen by the exact length, the figures come from the rounded minutes. So
  // 3,580,000 ms gives "60m", while 7,180,000 ms is first rounded to 120 minutes and then split
  // into "2h 0m"; rounding after the split could give "1h 60m".
  return ms < 3_600_000 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}

export const weatherRowHtml = (c: WeatherReading['c'], imperial: boolean) => html`
  <div id="piWxRow">
    ${readingIcon({ c, imperial }, 36)}
    <div>
      <strong>${formatTemperature({ c, imperial })}</strong>
      <span>${weatherSubText(summarizeWeather({ c, imperial }))}</span>
    </div>
  </div>
`;

export function tideRowsHtml({ cur, rising, nextHigh, nextLow }: TideForecast) {
  // A null `rising` also ends up as falling here, but the row below leaves the direction out in
  // that case.
  const direction = rising
    ? html`<span class="pi-rising">${translateText('Rising ▲')}</span>`
    : html`<span class="pi-falling">${translateText('Falling ▼')}</span>`;
  // Without a coming turn the row is left out; the panel passes null for turns that have passed.
  const turn = (label: string, tide: TideForecast['nextHigh']) =>
    tide ? infoRow(label, `${formatTideTime(tide.t)} (${formatTideHeight(tide.h)})`) : nothing;
  // The current height is compared with null, because a height of 0 is a real reading and must be
  // shown.
  return html`
    ${
      cur === null
        ? nothing
        : infoRow(
            translateText('Now'),
            html`${formatTideHeight(cur)}${rising === null ? nothing : html` · ${direction}`}`,
          )
    }
    ${turn(translateText('Next high'), nextHigh)} ${turn(translateText('Next low'), nextLow)}
    ${infoNote('Model estimate (MSL datum) — not for navigation')}
  `;
}

/**
 * Either end may be null, and is handed to `formatTime` as it is.
 */
export const formatSpan = (from: Date | null, to: Date | null): string => `${formatTime(from)} / ${formatTime(to)}`;
