/** The sheet where the user chooses which basemaps, styles and overlays the menus offer. */
import { foldText } from '../../core/i18n/search-text';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { settings } from '../../core/settings/settings';
import { scheduleSettingsSave } from '../../core/settings/settings-storage';
import { draw, html, icon } from '../../ui/markup';
import { closePanel, isPanelOpen, openPanelOver } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { baseIcon, isCatalogLayerHidden, listBaseGroups } from '../basemaps/base-select';
import { isOverlayOnMap } from '../overlays/active-overlays';
import { renderBaseLayerStack } from './base-layer-stack';
import { closeBasePicker, reopenBasePicker } from './base-picker';
import {
  isStyleTweakActive,
  type MenuGroup,
  overlayGroups,
  renderOverlayCatalog,
  renderStyleTweakList,
  stackToggleOff,
  styleTweakGroups,
  toggleStyleTweak,
} from './stack-hooks';
import './layer-catalogue-sheet.css';

type LayerTag = 'online' | 'offline';
export type LayerCatalogEntry = { id: string; label: string; icon: string; tags: LayerTag[] };
export type LayerCatalogGroup = { label: string; items: LayerCatalogEntry[] };

const state = moduleState(() => ({ query: '', returnsToPicker: false }));

export function openLayerCatalog(): void {
  state.returnsToPicker = isPanelOpen('basePickerSheet');
  closeBasePicker();
  const field = document.querySelector<HTMLInputElement>('#catalogSearch');
  if (field) field.value = '';
  filterLayerCatalog('');
  openPanelOver('layerCatalogSheet');
  document.getElementById('layerCatalogList')?.scrollTo(0, 0);
}

/** `back` returns to the picker that the catalogue was opened from. */
export function closeLayerCatalog(back?: boolean): void {
  closePanel('layerCatalogSheet');
  if (back === true && state.returnsToPicker) reopenBasePicker();
  state.returnsToPicker = false;
}

export function filterLayerCatalog(text?: string): void {
  state.query = foldText((text ?? '').trim());
  renderLayerCatalog();
}

export function buildLayerCatalog(): LayerCatalogGroup[] {
  const basemaps = listBaseGroups().map(({ name, options }) => ({
    label: translateText('{group} — base', { group: name }),
    items: options.map(({ key, label }) => ({
      id: `bm:${key}`,
      label,
      icon: baseIcon(key),
      tags: key.startsWith('archive:') ? (['offline'] as const).slice() : [],
    })),
  }));
  const toGroup = (prefix: string, label: string, { items }: MenuGroup): LayerCatalogGroup => ({
    label,
    items: items.map(({ key, label = key, icon = 'map_layers', tag }) => ({
      id: `${prefix}:${key}`,
      label,
      icon,
      tags: tag ? [tag] : [],
    })),
  });
  return [
    ...basemaps,
    ...styleTweakGroups().map((group) =>
      toGroup('tw', translateText('{group} — map styling', { group: group.label }), group),
    ),
    ...overlayGroups().map((group) =>
      toGroup('ov', translateText('{group} — overlays', { group: group.label }), group),
    ),
  ];
}

export function renderLayerCatalog(): void {
  const groups = buildLayerCatalog()
    .map(({ label, items }) => ({
      label,
      items: items.filter((item) => foldText(item.label).includes(state.query)),
    }))
    .filter(({ items }) => items.length > 0);
  draw(
    'layerCatalogList',
    groups.length > 0
      ? html`${groups.map(groupCard)}`
      : html`<p class="ui-empty">${translateText('No layers match your search.')}</p>`,
  );
}

const groupCard = ({ label, items }: LayerCatalogGroup) => html`
  <section>
    <h3 class="ui-section-title layer-catalog-group">${label}</h3>
    <div class="ui-group">${items.map(layerRow)}</div>
  </section>
`;

const layerRow = ({ id, label, icon: iconName, tags }: LayerCatalogEntry) => html`
  <label class="ui-row">
    ${icon(iconName)}
    <span class="ui-row-text">
      <span class="ui-row-label">${label}</span>
      ${tags.map((tag) => html`<span class="ui-row-sub">${tagText(tag)}</span>`)}
    </span>
    <input
      type="checkbox"
      class="ui-switch"
      .checked=${!isCatalogLayerHidden(id)}
      aria-label=${translateText('Show {name} in the menu', { name: label })}
      @change=${(event: Event) => toggleCatalogLayer(id, (event.target as HTMLInputElement).checked)}
    />
  </label>
`;

const tagText = (tag: LayerTag): string => (tag === 'online' ? translateText('Online') : translateText('Offline'));

export function toggleCatalogLayer(id: string, isShown: boolean): void {
  settings.catalogHidden = settings.catalogHidden.filter((hidden) => hidden !== id);
  if (!isShown) {
    settings.catalogHidden.push(id);
    turnOff(id);
  }
  scheduleSettingsSave();
  redrawMenus();
}

/** What the menus no longer offer could not be turned off there. A hidden basemap stays until the user changes it. */
function turnOff(id: string): void {
  const key = id.slice(3);
  try {
    if (id.startsWith('ov:') && isOverlayOnMap(key)) stackToggleOff(key);
    if (id.startsWith('tw:') && isStyleTweakActive(key)) toggleStyleTweak(key);
  } catch {
    // The layer is hidden from the menus all the same, and listed among the active ones.
  }
}

export function resetLayerCatalog(): void {
  settings.catalogHidden = [];
  scheduleSettingsSave();
  redrawMenus();
  showToast(translateText('Catalog reset — all layers shown'), 2000);
}

function redrawMenus(): void {
  renderLayerCatalog();
  renderOverlayCatalog();
  renderBaseLayerStack();
  renderStyleTweakList();
}
