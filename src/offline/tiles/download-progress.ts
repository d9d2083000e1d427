/** The card over the map that follows tiles being saved. */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { draw, html, icon } from '../../ui/markup';
import { addMessage } from '../../ui/message-stack';
import './download-progress.css';

/**
 * One callback for the whole page: setting another replaces the one before.
 */
const state = moduleState(() => ({ cancel: null as (() => void) | null }));

/** What the card's close button stops; null when closing it only hides it. */
export function setTileDownloadCancel(cancel: (() => void) | null): void {
  state.cancel = cancel;
}

/**
 * Does nothing while no callback is set, so the close button can call it in either case.
 */
export const _tileDownloadCancel = (): void => state.cancel?.();

/**
 * The first call makes the card, and later ones draw into the same element, found by its id.
 */
export function showDownloadProgress(done: number, total: number, label: string): void {
  let card = document.getElementById('dlProgressWrap');
  if (!card) {
    card = Object.assign(document.createElement('section'), { id: 'dlProgressWrap' });
    addMessage(card);
  }
  // 1 of 3 gives 33.3. A total of 0 would divide to NaN, which is no width, so the bar then stays
  // at 0.
  const percent = total > 0 ? ((done / total) * 100).toFixed(1) : '0';
  const title = translateText('Downloading map tiles');
  draw(
    card,
    html`
      <div class="dl-progress-head">
        ${icon('download')}
        <h2 class="dl-progress-title">${title}</h2>
        <button type="button" class="ui-icon-btn" aria-label=${translateText('Cancel download')} @click=${closeCard}>
          ${icon('close')}
        </button>
      </div>
      <div class="dl-progress-track" role="progressbar" aria-label=${title} aria-valuenow=${percent}>
        <div id="dlProgressBar" style="width: ${percent}%"></div>
      </div>
      <p id="dlProgressLabel">${label}</p>
    `,
  );
}

/**
 * The work is told to stop first, and then the card goes.
 */
function closeCard(): void {
  _tileDownloadCancel();
  hideDownloadProgress();
}

/**
 * Without a card nothing happens. The next `showDownloadProgress` makes a new one.
 */
export const hideDownloadProgress = (): void => document.getElementById('dlProgressWrap')?.remove();
