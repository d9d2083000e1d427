/** The choice of the accent colour on the settings page: a radio group of swatches. */

import { choiceOf } from '../core/settings/setting-choices';
import { settings } from '../core/settings/settings';
import { saveSettings } from '../core/settings/settings-storage';
import { accentPalette, applyAccent, currentAccent } from '../ui/appearance';
import { draw, html } from '../ui/markup';
import { showText } from './settings-controls';

/**
 * The page shows the new accent without waiting for the settings to be stored.
 */
export function setAccent(id: string): void {
  settings.accent = choiceOf('accent', id);
  showAccent();
  void saveSettings();
}

/**
 * Saves nothing, so `applySettings` can run it at start-up too.
 */
export function showAccent(): void {
  applyAccent();
  renderAccentSwatches();
}

/**
 * Any other key finds no step here, and `moveChoice` leaves it to the browser.
 */
const steps = new Map([
  ['ArrowRight', 1],
  ['ArrowLeft', -1],
]);

function moveChoice(event: KeyboardEvent, index: number): void {
  const step = steps.get(event.key);
  if (!step) return;
  event.preventDefault();
  // Adding the length keeps the index from going below zero. With five swatches, left from the
  // first gives (0 - 1 + 5) % 5 = 4, the last, and right from the last gives (4 + 1 + 5) % 5 = 0.
  const next = accentPalette[(index + step + accentPalette.length) % accentPalette.length];
  setAccent(next.id);
  // Looked up after `setAccent` has drawn the swatches again, when the new choice is the one with
  // tabindex 0.
  document.querySelector<HTMLElement>(`#accentSwatches [data-accent="${next.id}"]`)?.focus();
}

/**
 * Only the chosen swatch can be reached with Tab. The arrow keys move within the group.
 */
export function renderAccentSwatches(): void {
  const current = currentAccent();
  const swatches = accentPalette.map(
    ({ id, label, primary }, index) => html`
      <button
        type="button"
        class=${id === current ? 'sm-swatch on' : 'sm-swatch'}
        role="radio"
        aria-checked=${id === current}
        aria-label=${label}
        title=${label}
        tabindex=${id === current ? 0 : -1}
        data-accent=${id}
        style=${`--sw: ${primary}`}
        @click=${() => setAccent(id)}
        @keydown=${(event: KeyboardEvent) => moveChoice(event, index)}
      ></button>
    `,
  );
  draw('accentSwatches', html`${swatches}`);
  showText('accentValue', accentPalette.find(({ id }) => id === current)?.label ?? '');
}
