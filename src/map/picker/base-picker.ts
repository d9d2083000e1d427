/** The sheet with pictures of the maps to choose from: a new basemap, or one more map to lay over it. */

import { savedMaps } from '../../archives/archive-list';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { draw, html, icon, nothing } from '../../ui/markup';
import { closePanel, openPanelOver } from '../../ui/sheets';
import {
  type BaseGroup,
  type BaseOption,
  baseIcon,
  baseName,
  isCatalogLayerHidden,
  listBaseGroups,
  selectBase,
  selectedBaseKey,
} from '../basemaps/base-select';
import { rasterBaseUrls } from '../basemaps/basemap-table';
import { getProviderKey } from '../keyed/provider-keys';
import { getKeyedBaseProvider } from '../keyed/provider-table';
import { openMapDataPanel } from '../map-hooks';
import { isOverlayOnMap } from '../overlays/active-overlays';
import { renderBaseLayerStack } from './base-layer-stack';
import { changeBaseLayer } from './basemap-switch';
import { focusOption, moveOptionFocus } from './option-focus';
import { addStackLayerFromSelect } from './stack-hooks';
import './base-picker.css';

type PickerMode = 'switch' | 'add';

const state = moduleState(() => ({ mode: 'switch' as PickerMode }));

export function openBasePicker(mode?: string): void {
  state.mode = mode === 'add' ? 'add' : 'switch';
  renderBasePickerList();
  openPanelOver('basePickerSheet');
  focusOption(document.getElementById('basePickerList'));
}

export const reopenBasePicker = (): void => openBasePicker(state.mode);

export function closeBasePicker(): void {
  closePanel('basePickerSheet');
}

export function renderBasePickerList(): void {
  const isAdding = state.mode === 'add';
  const title = document.getElementById('basePickerTitle');
  if (title) title.textContent = isAdding ? translateText('Add Base Layer') : translateText('Base Layers');
  draw('basePickerList', isAdding ? addList() : switchList());
}

const lacksKey = (key: string): boolean => {
  const provider = getKeyedBaseProvider(key);
  return Boolean(provider && !getProviderKey(provider));
};

function switchList() {
  const current = selectedBaseKey();
  const isOffered = ({ key }: BaseOption) => key === current || !(isCatalogLayerHidden(`bm:${key}`) || lacksKey(key));
  const groups = listBaseGroups().map(({ name, options }) => ({ name, options: options.filter(isOffered) }));
  const hasAny = groups.some(({ options }) => options.length > 0);
  return html`
    ${hasAny ? html`<h3 class="base-picker-heading">${translateText('Basemaps')}</h3>` : nothing}
    ${optionList(groups)}
    <button type="button" class="ui-row base-picker-row" @click=${openKeySettings}>
      ${icon('base_imagery')}
      <span class="ui-row-text">${translateText('More maps with your own key…')}</span>
      ${icon('chevron_right')}
    </button>
  `;
}

function openKeySettings(): void {
  closeBasePicker();
  void openMapDataPanel('keys');
}

function addList() {
  const current = selectedBaseKey();
  const basemaps = [...rasterBaseUrls().keys()]
    .filter((key) => key !== current && !isOverlayOnMap(`base:${key}`) && !isCatalogLayerHidden(`bm:${key}`))
    .map((key) => ({ key: `base:${key}`, label: baseName(key) }));
  const archives = savedMaps()
    .map(({ id }) => ({ key: `archive:${id}`, label: baseName(`archive:${id}`) }))
    .filter(({ key }) => key !== current && !isOverlayOnMap(key));
  if (basemaps.length + archives.length === 0) {
    return html`<p class="ui-empty">${translateText('Every available layer is already on the map.')}</p>`;
  }
  return optionList([
    { name: translateText('Basemaps'), options: basemaps },
    { name: translateText('Downloaded maps'), options: archives },
  ]);
}

const optionList = (groups: BaseGroup[]) => html`
  <div role="listbox" aria-labelledby="basePickerTitle" @keydown=${moveOptionFocus}>
    ${groups.filter(({ options }) => options.length > 0).map(optionGroup)}
  </div>
`;

const optionGroup = ({ name, options }: BaseGroup) => html`
  <div role="group" aria-label=${name}>
    <div class="base-picker-group" aria-hidden="true">${name}</div>
    <div class="base-picker-grid" role="presentation">${options.map(optionTile)}</div>
  </div>
`;

function optionTile({ key, label }: BaseOption) {
  const isSelected = state.mode === 'switch' && key === selectedBaseKey();
  return html`
    <button
      type="button"
      role="option"
      class="base-picker-option"
      aria-selected=${isSelected}
      @click=${() => pickBaseLayer(key)}
    >
      <span class="base-picker-picture">${icon(baseIcon(key.replace(/^base:/, '')), 32)}</span>
      <span class="base-picker-name">${label}</span>
      ${isSelected ? html`<span class="base-picker-check">${icon('check', 18)}</span>` : nothing}
    </button>
  `;
}

export async function pickBaseLayer(key: string): Promise<void> {
  const stacking = state.mode === 'add' ? addStackLayerFromSelect(key) : undefined;
  if (!stacking) {
    selectBase(key);
    changeBaseLayer(key).catch((error) => console.error('[basemap]', error));
  }
  closeBasePicker();
  renderBaseLayerStack();
  if (stacking) {
    await stacking;
    renderBaseLayerStack();
  }
}

/** Whatever the picker was opened for. */
export function selectBasemap(key: string): Promise<void> {
  state.mode = 'switch';
  return pickBaseLayer(key);
}
