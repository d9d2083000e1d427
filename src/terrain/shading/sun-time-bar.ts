/** The bar below the map that sets the moment for sun and shade. */
import { translateText } from '../../core/i18n/translation';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { showMapBar } from '../../ui/map-bars';
import { draw, html } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { shownSunTime } from './sun-time';
import './sun-time-bar.css';

const hour = 3_600_000; // ms

const setSunShadeTime = pageAction<[time: number | null]>('setSunShadeTime');

/** As inputs of date and time take it: local, to the minute. */
function inputTime(time: number): string {
  const date = new Date(time);
  const pad = (part: number, length = 2) => String(part).padStart(length, '0');
  const day = [pad(date.getFullYear(), 4), pad(date.getMonth() + 1), pad(date.getDate())].join('-');
  return `${day}T${pad(date.getHours())}:${pad(date.getMinutes())}`;
}

/** While a year is being typed, it is one of the first centuries. */
function readInput({ target }: Event): void {
  const input = target as HTMLInputElement;
  const time = new Date(input.value).getTime();
  if (Number.isFinite(time) && input.checkValidity()) void setSunShadeTime(time);
}

const button = (text: string, name: string, time: () => number | null) => html`
  <button type="button" class="ui-btn" aria-label=${name} @click=${() => setSunShadeTime(time())}>${text}</button>
`;

/** Shows the bar while sun and shade are on the map. */
export function syncSunTimeBar(): void {
  const shown = document.getElementById('sunTimeBar');
  if (!isOverlayOnMap('sunShade')) {
    shown?.remove();
    return;
  }
  const bar = shown ?? Object.assign(document.createElement('div'), { id: 'sunTimeBar' });
  bar.className = 'sun-time-bar map-bar';
  draw(
    bar,
    html`
      ${button('−1h', translateText('One hour earlier'), () => shownSunTime() - hour)}
      <input
        type="datetime-local"
        class="ui-field"
        aria-label=${translateText('Time for sun and shade')}
        min="1000-01-01T00:00"
        max="9999-12-31T23:59"
        .value=${inputTime(shownSunTime())}
        @change=${readInput}
      />
      ${button('+1h', translateText('One hour later'), () => shownSunTime() + hour)}
      ${button(translateText('Now'), translateText('Now'), () => null)}
    `,
  );
  if (!shown) document.getElementById('mapBars')?.append(bar);
  showMapBar(bar.id, true);
}
