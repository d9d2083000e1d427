/** The switches of the style tweaks in the Layers panel. */
import { translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import { scheduleSettingsSave } from '../../core/settings/settings-storage';
import { isCatalogLayerHidden } from '../../map/basemaps/base-select';
import * as hooks from '../../map/picker/stack-hooks';
import { draw, html, nothing } from '../../ui/markup';
import { switchGroup } from '../layer-switch';
import { isOverpassStyle } from '../points/overpass-styles';
import { gatherFirstPoints, hasPoiArchive } from '../points/poi-layers';
import { applyStyleTweaks } from './apply-tweaks';
import { type StyleTweakEntry, styleTweakGroups } from './catalogue';
import { contourIntervalChoices } from './contour-intervals';
import { isStyleTweak, isStyleTweakActive } from './tweak-choice';
import './tweak-list.css';

/** Those whose points come from a file of the device don't need the network. */
const styleTweakTag = ({ key, tag }: StyleTweakEntry): 'online' | undefined =>
  hasPoiArchive() && isOverpassStyle(key) ? undefined : tag;

/**
 * Built anew on each call, so the labels and the `online` tags fit the state at that moment. The
 * panel and the menu hook both draw from it.
 */
const listMenuGroups = (): hooks.MenuGroup[] =>
  styleTweakGroups().map(({ group, entries }) => ({
    label: translateText(group),
    items: entries.map((entry) => ({
      key: entry.key,
      label: entry.label,
      icon: entry.icon,
      tag: styleTweakTag(entry),
    })),
  }));

/** What is on can be turned off here, also when the menu hides it. */
export function renderStyleTweakList(): void {
  // A tweak that is on but hidden in the menu stays listed until it is switched off; the redraw
  // after that drops it. A group left without items goes too, so no bare heading remains.
  const groups = listMenuGroups()
    .map(({ label, items }) => ({
      label,
      items: items.filter(({ key }) => isStyleTweakActive(key) || !isCatalogLayerHidden(`tw:${key}`)),
    }))
    .filter(({ items }) => items.length > 0);
  const switching = { isOn: isStyleTweakActive, toggle: toggleStyleTweak };
  // The interval buttons belong to the one group that holds `contours`, and only while contours
  // are on.
  const hasIntervals = ({ items }: hooks.MenuGroup) =>
    isStyleTweakActive('contours') && items.some(({ key }) => key === 'contours');
  draw(
    'styleTweaksList',
    html`${groups.map((group) => switchGroup(group, switching, hasIntervals(group) ? intervalButtons() : nothing))}`,
  );
}

/**
 * Both sides are compared as strings, so a stored number matches its choice, and an interval that
 * was never set marks `auto`.
 */
const intervalButtons = () => html`
  <div class="contour-intervals" role="group" aria-label=${translateText('Contour interval')}>
    ${contourIntervalChoices().map(
      ([value, label]) => html`
        <button
          type="button"
          aria-pressed=${String(value) === String(settings.contourInterval ?? 'auto')}
          @click=${() => setContourInterval(value)}
        >
          ${label}
        </button>
      `,
    )}
  </div>
`;

/**
 * Takes the key out of both lists and appends it to one, so it is never in both. Turning off has
 * to be recorded, since a core tweak would otherwise come back by default. With `['water',
 * 'trails']` chosen, toggling `trails` leaves `['water']` and adds `trails` to the off list.
 */
export function toggleStyleTweak(key: string): void {
  if (!isStyleTweak(key)) return;
  const turnsOn = !isStyleTweakActive(key);
  // Also drops duplicates and keys that are no longer tweaks, so each toggle tidies the stored
  // lists.
  const others = (list: string[]): string[] => [...new Set(list)].filter((each) => isStyleTweak(each) && each !== key);
  settings.styleTweaks = [...others(settings.styleTweaks), ...(turnsOn ? [key] : [])];
  settings.styleTweaksOff = [...others(settings.styleTweaksOff), ...(turnsOn ? [] : [key])];
  showChange();
  // Not awaited: the switch and the map have already changed, and the points may follow later.
  if (turnsOn) void gatherFirstPoints(key);
}

/**
 * `auto` is kept as a word and all else becomes a number, so `'20'` and `20` are both stored as
 * 20.
 */
export function setContourInterval(value: unknown): void {
  settings.contourInterval = value === 'auto' ? value : Number(value);
  showChange();
}

/**
 * The list and the active tweaks are worked out from the settings, so callers must change these
 * first.
 */
function showChange(): void {
  scheduleSettingsSave();
  renderStyleTweakList();
  applyStyleTweaks();
}

// Connected when the module is loaded, so the picker reaches these functions through the hooks
// without importing this module.
hooks.styleTweakGroups.connect(listMenuGroups);
hooks.isStyleTweakActive.connect(isStyleTweakActive);
hooks.toggleStyleTweak.connect(toggleStyleTweak);
hooks.renderStyleTweakList.connect(renderStyleTweakList);
