/** The page's select of basemaps. Its option groups are the one list that the picker and the layer catalogue show. */

import { archiveName } from '../../archives/archive-list';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import { getLayerThumbnail } from '../../ui/icons';
import { keyedBasemaps, mapKeyProviders } from '../keyed/provider-table';
import { baseLayerName } from './basemap-table';
import { currentBaseKey } from './layer-catalogue';

export type BaseOption = { key: string; label: string };
export type BaseGroup = { name: string; options: BaseOption[] };

const findSelect = () => document.querySelector<HTMLSelectElement>('#baseLayerSelect');

/** The names of other groups are those of providers, the same in every language. */
const translatedGroupNames = new Set<string>([
  markForTranslation('topo & terrain'),
  markForTranslation('imagery'),
  markForTranslation('aeronautical'),
  markForTranslation('water & bathymetric'),
  markForTranslation('streets & general'),
  markForTranslation('My Maps'),
]);

/** "Raster — imagery (satellite / aerial)" is called "imagery", "VersaTiles — vector, no key" "VersaTiles". */
export function baseGroupName(label: string): string {
  const [first = '', second] = label.split('—').map((part) => part.trim());
  if (second === undefined || !/raster/i.test(first)) return first;
  return second.split(/[(,]/)[0]?.trim() ?? '';
}

/** Without the descriptor: "VersaTiles Eclipse · dark" is "VersaTiles Eclipse". */
const optionLabel = ({ text, value }: HTMLOptionElement): string =>
  value.startsWith('archive:') ? baseName(value) : (text.split(/\s·/)[0]?.trim() ?? '');

export function listBaseGroups(): BaseGroup[] {
  return [...(findSelect()?.querySelectorAll('optgroup') ?? [])].map((group) => {
    // Messages after a download name it so.
    const name = 'archives' in group.dataset ? 'My Maps' : baseGroupName(group.label);
    return {
      name: translatedGroupNames.has(name) ? translateText(name) : name,
      options: [...group.querySelectorAll('option')]
        .filter((option) => option.value)
        .map((option) => ({ key: option.value, label: optionLabel(option) })),
    };
  });
}

/** An archive has no option until the list of archives is loaded. */
export const selectedBaseKey = (): string => findSelect()?.value || currentBaseKey();

export function selectBase(key: string): void {
  const select = findSelect();
  if (select) select.value = key;
}

export const baseName = (key: string): string =>
  key.startsWith('archive:')
    ? archiveName(key.slice('archive:'.length)) || translateText('Downloaded map')
    : baseLayerName(key);

export function selectedBaseName(): string {
  const option = findSelect()?.selectedOptions[0];
  return (option && optionLabel(option)) || baseName(selectedBaseKey()) || translateText('Base layer');
}

/** A keyed basemap borrows the picture of a map of its kind. */
export function baseIcon(key: string): string {
  if (key.startsWith('archive:')) return 'offline_tiles';
  if (getLayerThumbnail(key)) return key;
  const group = keyedBasemaps.get(key)?.group;
  if (group === 'street') return /dark|night/i.test(key) ? 'dark' : 'terrain';
  return group === 'topo' ? 'esriTopo' : 'base_imagery';
}

/** An id is "bm:", "ov:" or "tw:" followed by the key of a basemap, an overlay or a style tweak. */
export const isCatalogLayerHidden = (id: string): boolean => settings.catalogHidden.includes(id);

/** Adds a group for each provider whose maps need a key of the user. */
export function addKeyedBasemapGroups(): void {
  const select = findSelect();
  if (!select || select.querySelector('optgroup[data-provider]')) return;
  const chosen = select.value;
  for (const { id, name, keyName } of mapKeyProviders) {
    const group = document.createElement('optgroup');
    group.label = `${name} — your own ${keyName}`;
    group.dataset.provider = id;
    for (const [key, { provider }] of keyedBasemaps) {
      if (provider !== id) continue;
      for (const option of select.querySelectorAll('option')) if (option.value === key) option.remove();
      group.append(new Option(baseLayerName(key), key));
    }
    select.append(group);
  }
  select.value = chosen;
}

export function translateKeyedOptions(): void {
  for (const option of findSelect()?.querySelectorAll<HTMLOptionElement>('[data-provider] > option') ?? []) {
    option.text = baseLayerName(option.value);
  }
}
