/** The switches of the Layers panel, in groups: overlays and style tweaks. */
import { translateText } from '../core/i18n/translation';
import type { MenuGroup } from '../map/picker/stack-hooks';
import { html, icon, layerIcon, nothing, repeat, type TemplateResult } from '../ui/markup';
import './layer-switch.css';

/**
 * Taken from MenuGroup, so that a change to the menu's items reaches the switches at compile time.
 */
type Item = MenuGroup['items'][number];
/**
 * The switches keep no state: the caller answers `isOn` and carries out `toggle`, whose result is
 * ignored.
 */
type Switching = { isOn: (key: string) => boolean; toggle: (key: string) => unknown };

/** `more` is what belongs to the group besides. */
export const switchGroup = (
  { label, items }: MenuGroup,
  switching: Switching,
  more: TemplateResult | typeof nothing = nothing,
) => html`
  <div class="layer-switches" role="group" aria-label=${label}>
    <h4 class="layer-switches-title">${label}</h4>
    <div class="layer-switches-grid">
      ${repeat(
        items,
        ({ key }) => key,
        (item) => layerSwitch(item, switching),
      )}
    </div>
    ${more}
  </div>
`;

/**
 * An item without a label shows its key, and one without an icon gets 'map_layers'. `isOn` is
 * asked while the template is built, so the caller has to render again after a toggle for
 * aria-checked to follow.
 */
const layerSwitch = (
  { key, label = key, icon: iconName = 'map_layers', tag }: Item,
  { isOn, toggle }: Switching,
) => html`
  <button
    type="button"
    class="layer-switch"
    role="switch"
    aria-checked=${isOn(key)}
    data-layer=${key}
    @click=${() => toggle(key)}
  >
    <span class="layer-switch-icon">
      ${layerIcon(iconName, 24)}
      <span class="layer-switch-check">${icon('check', 18)}</span>
    </span>
    <span class="layer-switch-text">
      ${label}${tag === 'online' ? html` <span class="layer-switch-tag">${translateText('Online')}</span>` : nothing}
    </span>
  </button>
`;
