/** The base layers in the Layers panel: the basemap, the maps laid over it with their opacity, and a way to add one. */

import { onLocaleChange, translateText } from '../../core/i18n/translation';
import { draw, html, icon } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import {
  addKeyedBasemapGroups,
  baseIcon,
  baseName,
  selectedBaseKey,
  selectedBaseName,
  translateKeyedOptions,
} from '../basemaps/base-select';
import { redrawBaseLayerStack } from '../map-hooks';
import { isOverlayOnMap, overlayOpacityPercent, overlayStack } from '../overlays/active-overlays';
import { setOverlayOpacity, switchOverlay } from '../overlays/overlay-switch';
import './base-layer-stack.css';

const openBasePicker = pageAction<[mode: 'switch' | 'add']>('openBasePicker');

/** Puts the stack in the place of the page's select, which stays behind it as the list of basemaps. */
export function initBaseLayerStack(): void {
  // Runs on a second call too, before the check for an existing stack.
  addKeyedBasemapGroups();
  const row = document.getElementById('baseLayerSelect')?.closest<HTMLElement>('.layer-select-row');
  // Stops a second call from inserting another stack and adding another listener for the language.
  if (!row || document.getElementById('baseLayersStack')) return;
  row.after(Object.assign(document.createElement('div'), { id: 'baseLayersStack', className: 'base-stack' }));
  row.hidden = true;
  renderBaseLayerStack();
  // Texts are translated at the moment of drawing, so a new language needs a new drawing.
  onLocaleChange(() => {
    translateKeyedOptions();
    renderBaseLayerStack();
  });
}

export function renderBaseLayerStack(): void {
  // The order runs from bottom to top, while the panel shows the topmost first. `reverse` works on
  // the copy that `filter` made, so the saved order stays as it is. With `base:topo`, `hillshade`
  // and `archive:a1` on the map, the rows are `archive:a1` and `base:topo`: other kinds of overlay
  // don't match the pattern.
  const stacked = overlayStack().filter((key) => /^(base|archive):/.test(key) && isOverlayOnMap(key));
  draw(
    'baseLayersStack',
    html`${currentRow()} ${stacked.reverse().map(stackedRow)}
      ${addButton()}`,
  );
}

/**
 * A function, so that the name and icon of the basemap are read anew at each drawing.
 */
const currentRow = () => html`
  <button
    type="button"
    class="ui-row base-stack-current"
    title=${translateText('Change base layer')}
    translate="no"
    aria-haspopup="dialog"
    @click=${() => openBasePicker('switch')}
  >
    ${icon(baseIcon(selectedBaseKey()), 28)}
    <span class="ui-row-text"><span class="ui-row-label">${selectedBaseName()}</span></span>
    ${icon('chevron_right')}
  </button>
`;

function stackedRow(key: string) {
  // `base:topo` becomes `topo`, while `archive:a1` keeps its prefix. The switch and the slider
  // below need the full `key`, under which the overlay is registered.
  const baseKey = key.replace(/^base:/, '');
  const name = baseName(baseKey);
  const percent = overlayOpacityPercent(key);
  // The slider is set through its `value` property, because the attribute no longer moves it once
  // the user has. Its `input` event comes while it is dragged, so the map and the number follow at
  // once.
  return html`
    <div class="base-stack-layer" role="group" aria-label=${name}>
      ${icon(baseIcon(baseKey), 24)}
      <span class="ui-row-label">${name}</span>
      <button type="button" class="ui-icon-btn" title=${translateText('Remove layer')} @click=${() => switchOverlay(key, false)}>
        ${icon('close')}
      </button>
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
    </div>
  `;
}

/**
 * Opens the same picker as the row above, but a choice made in this mode is laid over the basemap
 * instead of replacing it.
 */
const addButton = () => html`
  <button
    type="button"
    class="ui-btn"
    title=${translateText('Add a basemap / saved map as overlay…')}
    aria-haspopup="dialog"
    @click=${() => openBasePicker('add')}
  >
    ${icon('add')} ${translateText('Add Base Layer')}
  </button>
`;

// Connected on import, so code that calls the hook can have the stack redrawn without importing
// this module.
redrawBaseLayerStack.connect(renderBaseLayerStack);
