/** The overlays that can be laid over the map, each with its switch. */
import { translateText } from '../../core/i18n/translation';
import { isCatalogLayerHidden } from '../../map/basemaps/base-select';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { type MenuGroup, renderOverlayCatalog } from '../../map/picker/stack-hooks';
import { draw, html, icon, layerIcon, nothing, repeat } from '../../ui/markup';
import { toggleOverlayCatalog } from './add-overlay';
import { isOfferedNow, listOverlayGroups } from './overlay-groups';
import './overlay-switches.css';

export function drawOverlaySwitches(): void {
  const groups = listOverlayGroups()
    .map(({ label, items }) => ({
      label,
      items: items.filter(({ key }) => isOfferedNow(key) && !isCatalogLayerHidden(`ov:${key}`)),
    }))
    .filter(({ items }) => items.length > 0);
  draw('overlayCatalog', html`${groups.map(group)}`);
}

const group = ({ label, items }: MenuGroup) => html`
  <div role="group" aria-label=${label}>
    <h4 class="overlay-group">${label}</h4>
    <div class="overlay-grid">${repeat(items, ({ key }) => key, overlaySwitch)}</div>
  </div>
`;

const overlaySwitch = ({ key, label = key, icon: iconName = 'map_layers', tag }: MenuGroup['items'][number]) => html`
  <button
    type="button"
    class="overlay-switch"
    role="switch"
    aria-checked=${isOverlayOnMap(key)}
    data-overlay=${key}
    @click=${() => toggleOverlayCatalog(key)}
  >
    <span class="overlay-switch-icon">
      ${layerIcon(iconName, 24)}
      <span class="overlay-switch-check">${icon('check', 18)}</span>
    </span>
    <span class="overlay-switch-text">
      ${label}${tag === 'online' ? html` <span class="overlay-switch-tag">${translateText('Online')}</span>` : nothing}
    </span>
  </button>
`;

renderOverlayCatalog.connect(drawOverlaySwitches);
