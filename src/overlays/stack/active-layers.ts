/** The overlays on the map, the topmost first, with their opacity and their place. */
import { translateText } from '../../core/i18n/translation';
import { isOverlayOnMap, overlayOpacityPercent, overlayStack } from '../../map/overlays/active-overlays';
import { changeOverlayOrder, setOverlayOpacity } from '../../map/overlays/overlay-switch';
import { draw, html, icon, repeat } from '../../ui/markup';
import { stackToggleOff } from './overlay-kinds';
import './active-layers.css';
import { overlayName } from '../overlay-layers';

/** +1 towards the front, -1 towards the back. Overlays that can't be shown at the moment stay where they are. */
export function stackMove(key: string, step: number): void {
  const order = overlayStack();
  const shown = order.filter(isOverlayOnMap);
  const neighbour = shown[shown.indexOf(key) + step];
  if (!shown.includes(key) || neighbour === undefined) return;
  const places = new Map([
    [key, neighbour],
    [neighbour, key],
  ]);
  changeOverlayOrder(order.map((other) => places.get(other) ?? other));
}

export function drawActiveLayers(): void {
  const shown = overlayStack().filter(isOverlayOnMap);
  const listed = shown.filter((key) => !/^(base|archive):/.test(key)); // maps are listed with the basemap
  const section = document.getElementById('activeLayers');
  if (section) section.hidden = listed.length === 0;
  const row = (key: string) => layerRow(key, key !== shown.at(-1), key !== shown[0]);
  draw('activeLayersList', html`${repeat(listed.reverse(), (key) => key, row)}`);
}

function layerRow(key: string, canRise: boolean, canSink: boolean) {
  const name = overlayName(key);
  const percent = overlayOpacityPercent(key);
  return html`
    <div class="active-layer" role="group" aria-label=${name}>
      <span class="active-layer-name">${name}</span>
      <span class="active-layer-buttons">
        ${moveButton(key, 1, canRise)} ${moveButton(key, -1, canSink)}
        <button
          type="button"
          class="ui-icon-btn"
          title=${translateText('Turn off')}
          aria-label=${translateText('Remove')}
          @click=${() => turnOffByButton(key)}
        >
          ${icon('close')}
        </button>
      </span>
      <span class="active-layer-opacity">
        <input
          type="range"
          class="ui-range"
          min="0"
          max="100"
          .value=${String(percent)}
          aria-label=${translateText('Layer opacity')}
          @input=${(event: Event) => setOverlayOpacity(key, (event.target as HTMLInputElement).value)}
        />
        <output>${percent}%</output>
      </span>
    </div>
  `;
}

function moveButton(key: string, step: 1 | -1, isPossible: boolean) {
  const isUp = step > 0;
  return html`
    <button
      type="button"
      class="ui-icon-btn"
      title=${isUp ? translateText('Move toward front') : translateText('Move toward back')}
      aria-label=${isUp ? translateText('Move up') : translateText('Move down')}
      ?disabled=${!isPossible}
      @click=${(event: Event) => moveByButton(key, step, event.currentTarget as HTMLElement)}
    >
      ${icon(isUp ? 'chevron_up' : 'chevron_down', 24)}
    </button>
  `;
}

function turnOffByButton(key: string): void {
  stackToggleOff(key);
  document.getElementById('layersPanel')?.focus({ preventScroll: true }); // the button is gone
}

/** The focus goes with the row; at the end of the list it goes to the way back. */
function moveByButton(key: string, step: number, button: HTMLElement): void {
  stackMove(key, step);
  const buttons = button.parentElement?.querySelectorAll<HTMLElement>('button:enabled') ?? [];
  (button.matches(':enabled') ? button : buttons[0])?.focus();
}
