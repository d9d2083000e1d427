/** Sets the colour, pin and size of the item in the edit dialog. */
import { translateOnRead, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { draw, html } from '../../ui/markup';
import { closePanel, isPanelOpen, openPanelOver } from '../../ui/sheets';
import { isPointSymbol } from '../layers/pin-names';
import { normalizeHexColor } from '../store/item-colors';
import { syncColorPicker, wireColorPicker } from './color-picker';
import { control, element } from './form-elements';
import { changeItemStyle, type ItemStyle, itemStyle, onItemStyleChange } from './item-style';
import { renderPinPicker } from './pin-picker';
import { pointSymbolSvg } from './point-symbol-svg';
import './style-editor.css';

/**
 * The keys must be in lower case, since the current colour is lowered before it is looked up here.
 */
const swatches = translateOnRead({
  '#111827': 'Black',
  '#9ca3af': 'Gray',
  '#ef4444': 'Red',
  '#f59e0b': 'Amber',
  '#eab308': 'Yellow',
  '#22c55e': 'Green',
  '#2563eb': 'Blue',
  '#38bdf8': 'Cyan',
  '#a855f7': 'Violet',
});

const state = moduleState(() => ({ styleAtOpen: null as ItemStyle | null }));

export function openEditStyle(): void {
  if (!isPanelOpen('editDialog')) return;
  // A copy to go back to: changes are written to the item style at once, so applying has nothing
  // left to write.
  state.styleAtOpen = { ...itemStyle() };
  wireColorPicker();
  onItemStyleChange(renderStyleEditor);
  // An item without a pin, such as a line, gets neither the grid nor the size.
  const hasPin = itemStyle().pinIcon !== null;
  element('qsIconSizeSec').hidden = !hasPin;
  element('qsSymbolSec').hidden = !hasPin;
  openPanelOver('editStyleDialog');
  element('editStyleDialog').querySelector('.ct-sheet-body')?.scrollTo(0, 0);
  // Comes after the panel has opened, as nothing is drawn while it is closed.
  renderStyleEditor();
}

/**
 * Comparing as text works because changes are spread over the old style, which keeps the order of
 * its fields.
 */
export const isStyleEdited = (): boolean => JSON.stringify(itemStyle()) !== JSON.stringify(state.styleAtOpen);

/** Cancelling puts back what was set when the editor opened. */
export function closeEditStyle(cancel = false): void {
  if (cancel && state.styleAtOpen) changeItemStyle(state.styleAtOpen);
  closePanel('editStyleDialog');
}

/**
 * Draws the preview, colours, size and pins anew at each change of the item style. The style can
 * also change while the editor is closed, and then there is nothing to draw.
 */
function renderStyleEditor(): void {
  if (!isPanelOpen('editStyleDialog')) return;
  const { pinIcon, color, iconSize } = itemStyle();
  const preview = element('qsPreviewDot');
  // The point symbols are drawn in `currentColor` and so take this colour.
  preview.style.color = color;
  draw(
    preview,
    pinIcon && isPointSymbol(pinIcon) ? html`${pointSymbolSvg(pinIcon)}` : html`<span class="style-dot"></span>`,
  );
  renderColors(color);
  syncColorPicker();
  // The sections for size and pins are hidden in this case, so filling them would be wasted work.
  if (pinIcon === null) return;
  control('edIconSize').value = String(iconSize);
  renderPinPicker();
}

/**
 * One choice is marked: `#2563EB` matches the blue swatch once lowered, while a colour outside the
 * list marks the custom input instead.
 */
function renderColors(current: string): void {
  const buttons = Object.entries(swatches).map(([color, name]) => {
    const isSelected = color === current.toLowerCase();
    return html`
      <button
        type="button"
        class=${isSelected ? 'style-swatch selected' : 'style-swatch'}
        style=${`--swatch: ${color}`}
        title=${name}
        aria-label=${name}
        aria-pressed=${isSelected}
        @click=${() => selectColor(color)}
      ></button>
    `;
  });
  const customTitle = translateText('Custom color');
  draw(
    'edColors',
    html`
      ${buttons}
      <input
        type="color"
        id="edCustomColor"
        class=${current.toLowerCase() in swatches ? 'style-swatch' : 'style-swatch selected'}
        title=${customTitle}
        aria-label=${customTitle}
        .value=${current}
        @input=${() => selectCustomColor(control('edCustomColor').value)}
      />
    `,
  );
}

export const selectColor = (color: string): void => changeItemStyle({ color: normalizeHexColor(color) });
const selectCustomColor = selectColor;
/**
 * Text that is no number, an empty field and 0 all give size 1, while `1.5` gives 1.5.
 */
export const _qsIconSize = (size: string): void => changeItemStyle({ iconSize: Number(size) || 1 });
