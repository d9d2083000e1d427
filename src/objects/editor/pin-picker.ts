/** The point symbols and pins that a marker or clue can have. */
import { translateText } from '../../core/i18n/translation';
import { draw, html, nothing } from '../../ui/markup';
import { pinSvgUrl } from '../layers/pin-images';
import { isPointSymbol } from '../layers/pin-names';
import { type Pin, pinCatalog, pointSymbols } from '../store/pin-catalog';
import { changeItemStyle, itemStyle } from './item-style';
import { pointSymbolSvg } from './point-symbol-svg';

/**
 * Changes the pin alone; colour and size stay. The click marks no button itself: the change tells
 * the listeners, and an open style editor then draws the whole grid again with the new pin
 * selected.
 */
export const selectPin = (id: string): void => changeItemStyle({ pinIcon: id });

export function renderPinPicker(): void {
  draw(
    'pinPickerGrid',
    html`
      ${pinGroup(translateText('Points'), pointSymbols, ({ id }) => pointSymbolSvg(id))}
      ${pinCatalog.map(({ name, pins }) =>
        pinGroup(
          name,
          pins,
          ({ id, label }) => html`<img src=${pinSvgUrl(id)} alt="" loading="lazy" /><span>${label}</span>`,
        ),
      )}
    `,
  );
}

/**
 * The group already carries the name as its label, so the heading is hidden from screen readers,
 * which could otherwise read it twice.
 */
const pinGroup = (name: string, pins: readonly Pin[], content: (pin: Pin) => unknown) => html`
  <div role="group" aria-label=${name}>
    <h4 aria-hidden="true">${name}</h4>
    <div class="pin-grid">${pins.map((pin) => pinCell(pin, content(pin)))}</div>
  </div>
`;

/**
 * Reads the style while it draws, so selection and symbol colour hold only until the next change,
 * when the grid must be drawn again.
 */
function pinCell({ id, label }: Pin, content: unknown) {
  const { pinIcon, color } = itemStyle();
  const isSelected = id === pinIcon;
  return html`
    <button
      type="button"
      class=${isSelected ? 'pin-pick selected' : 'pin-pick'}
      style=${isPointSymbol(id) ? `--symbol: ${color}` : nothing}
      data-pin=${id}
      title=${label}
      aria-label=${label}
      aria-pressed=${isSelected}
      @click=${() => selectPin(id)}
    >
      ${content}
    </button>
  `;
}
