/** What was measured, as text: in a bar over the map, and in the panel. */
import { translateText } from '../../core/i18n/translation';
import { showMapBar } from '../../ui/map-bars';
import { draw, html, icon } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import './measure-result.css';

const dismissMeasure = pageAction('dismissMeasure');

/** An empty text hides it. */
export function showMeasureResult(text: string): void {
  const result = globalThis.document?.getElementById('measureResult');
  if (result) Object.assign(result, { textContent: text, hidden: !text });
  draw(
    'measureLive',
    html`
      <span class="ml-text" role="status">${text}</span>
      <button
        type="button"
        class="ui-icon-btn"
        aria-label=${translateText('Dismiss measurement')}
        title=${translateText('Dismiss measurement')}
        @click=${() => dismissMeasure()}
      >
        ${icon('close')}
      </button>
    `,
  );
  showMapBar('measureLive', text !== '');
}
