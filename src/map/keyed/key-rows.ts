/** The list of map providers in the Map Data panel, each with the state of its key. */
import { translatePlural, translateText } from '../../core/i18n/translation';
import { draw, html, icon } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { getProviderKey, loadProviderKeys } from './provider-keys';
import { keyedBasemaps, type MapKeyProvider, mapKeyProviders } from './provider-table';

const editMapKey = pageAction<[provider: string]>('qEditMapKey');

/**
 * A row shows the state of the key at the time of drawing. It doesn't follow later changes, so
 * whoever changes a key calls renderMapKeyRows afterwards, as the key prompt does.
 */
function keyRow({ id, name, keyName }: MapKeyProvider) {
  // Counted from the table, so a new basemap shows up here by itself; 'os' gives 3.
  const count = [...keyedBasemaps.values()].filter(({ provider }) => provider === id).length;
  const hasKey = getProviderKey(id) !== '';
  const label = `${name} ${keyName}`;
  const action = translateText(hasKey ? 'Change' : 'Set key');
  return html`
    <div class="ui-row">
      ${icon('base_imagery')}
      <span class="ui-row-text">
        <span class="ui-row-label" translate="no">${label}</span>
        <span class="ui-row-sub">
          ${translatePlural('{n} map', '{n} maps', count)} ·
          ${translateText(hasKey ? 'key saved on this device' : 'no key')}
        </span>
      </span>
      <button
        type="button"
        class="ui-btn"
        aria-label=${`${action}: ${label}`}
        @click=${() => editMapKey(id)}
      >
        ${action}
      </button>
    </div>
  `;
}

export async function renderMapKeyRows(): Promise<void> {
  // Drawn before the stored keys are in, a provider with a saved key could be listed as having
  // none. The whole list is then drawn anew, in the order of mapKeyProviders.
  await loadProviderKeys();
  draw('mapKeyRows', html`${mapKeyProviders.map(keyRow)}`);
}
