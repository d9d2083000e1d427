/** Offers a new user, whose map shows half a continent, three ways to their own place. */
import { attempt } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { currentMap } from '../../map/map-view';
import { draw, html, icon } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { positionListeners } from '../position/gps-state';
import { locateMe } from './locate-me';
import './find-your-map.css';

const toggleSearch = pageAction('toggleSearch');
const startAreaSelect = pageAction('startAreaSelect');

const closingTime = 200; // milliseconds

export function showFindYourMapPrompt(): void {
  if (!currentMap() || document.getElementById('locPrompt')) return; // some devices can't show a map
  const prompt = Object.assign(document.createElement('section'), { id: 'locPrompt' });
  const close = (): void => {
    stopListening();
    prompt.classList.remove('open');
    prompt.inert = true;
    setTimeout(() => prompt.remove(), closingTime);
  };
  const stopListening = positionListeners.add(close); // the locate button leads there, too
  const closeAnd = (act: () => unknown) => () => {
    close();
    void attempt('find-your-map', act);
  };
  draw(
    prompt,
    html`
      <h2 id="locPromptTitle">${translateText('Find your map')}</h2>
      <p>${translateText('QUARLITH works offline once you download an area. Start by centering the map.')}</p>
      <button type="button" id="lpLocate" class="ui-btn primary" @click=${closeAnd(locateMe)}>
        ${icon('br_locate')}${translateText('Center on my location')}
      </button>
      <button type="button" id="lpSearch" class="ui-btn" @click=${closeAnd(toggleSearch)}>
        ${icon('search')}${translateText('Search a place')}
      </button>
      <button type="button" id="lpDownload" class="ui-btn" @click=${closeAnd(startAreaSelect)}>
        ${icon('offline_tiles')}${translateText('Download an area offline')}
      </button>
      <button type="button" id="lpDismiss" class="ui-btn quiet" @click=${close}>${translateText('Maybe later')}</button>
    `,
  );
  prompt.setAttribute('aria-labelledby', 'locPromptTitle');
  document.body.append(prompt);
  requestAnimationFrame(() => prompt.classList.add('open'));
}
