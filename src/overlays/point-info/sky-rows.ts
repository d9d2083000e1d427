/** The sun and the moon at the point today. Times are those of the device's clock. */

import type { LatLng } from '../../core/geo/lat-lng';
import { moonIllumination, moonTimes } from '../../core/geo/moon';
import { type SunTimes, sunTimes } from '../../core/geo/sun';
import { formatTime } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { html, nothing, svg } from '../../ui/markup';
import { formatDuration, formatSpan, infoNote, infoRow } from './rows';

/**
 * Far from the device's time zone the sun may be up through its midnight: then that day counts. Otherwise it is the one
 * of the calendar.
 */
function todaysSun({ lat, lng }: LatLng, now: number): SunTimes {
  const current = sunTimes(lat, lng, now);
  const isUp = current.sunrise && current.sunset && now >= Number(current.sunrise) && now < Number(current.sunset);
  return isUp ? current : sunTimes(lat, lng, new Date(now).setHours(12, 0, 0, 0));
}

export function sunRows(point: LatLng, now = Date.now()) {
  const { sunrise, sunset, dawn, dusk } = todaysSun(point, now);
  if (!sunrise || !sunset) return infoNote(translateText('Polar day/night — the sun does not cross the horizon'));
  const left = Number(sunset) - Math.max(now, Number(sunrise));
  return html`
    ${
      left > 0
        ? infoRow(translateText('Daylight left'), formatDuration(left), 'pi-daylight')
        : infoRow(translateText('Daylight left'), translateText('After sunset'), 'pi-muted')
    }
    ${infoRow(translateText('Sunrise'), formatTime(sunrise))} ${infoRow(translateText('Sunset'), formatTime(sunset))}
    ${infoRow(translateText('Civil dawn / dusk'), formatSpan(dawn, dusk))}
    ${infoRow(translateText('Day length'), formatDuration(Number(sunset) - Number(sunrise)))}
  `;
}

export function moonRows({ lat, lng }: LatLng, now = new Date()) {
  const { phase, fraction, name } = moonIllumination(now);
  const { rise, set, alwaysUp, alwaysDown } = moonTimes(lat, lng, now);
  const times = alwaysUp
    ? translateText('Up all day')
    : alwaysDown
      ? translateText('Down all day')
      : formatSpan(rise, set);
  const lit = translateText('{n}% lit', { n: Math.round(fraction * 100) });
  return html`
    <div class="pi-row pi-moon"><span>${moonPicture(phase, lat < 0)}${translateText(name)}</span><strong>${lit}</strong></div>
    ${infoRow(translateText('Moonrise / set'), times)}
  `;
}

/** As it stands in the sky: south of the equator the other side is lit. */
export const moonPicture = (phase: number, isSouth: boolean) => html`
  <svg viewBox="0 0 34 34" width="34" height="34" aria-hidden="true">
    <g transform=${isSouth ? 'matrix(-1 0 0 1 34 0)' : nothing}>
      <circle cx="17" cy="17" r="15" fill="#3a3f47" />
      ${litPart(phase)}
      <circle cx="17" cy="17" r="15" fill="none" stroke="#2a2a2a" />
    </g>
  </svg>
`;

function litPart(phase: number) {
  const p = phase - Math.floor(phase);
  if (p < 0.03 || p > 0.97) return nothing;
  if (p >= 0.47 && p <= 0.53) return svg`<circle cx="17" cy="17" r="15" fill="#f2f2f2" />`;
  // From the top down along the edge of the lit side, and back up along the shadow
  const edge = p < 0.5 ? 1 : 0;
  const shadow = p >= 0.25 && p <= 0.75 ? edge : 1 - edge;
  const width = 15 * Math.abs(Math.cos(2 * Math.PI * p));
  return svg`<path d="M17 2A15 15 0 0 ${edge} 17 32A${width} 15 0 0 ${shadow} 17 2Z" fill="#f2f2f2" />`;
}
