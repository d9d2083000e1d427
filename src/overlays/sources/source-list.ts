/** The user's map sources in the Layers panel, each with its switch. */
import { onLocaleChange, translateText } from '../../core/i18n/translation';
import { draw, html, icon, nothing, repeat } from '../../ui/markup';
import type { CustomSource } from './custom-source';
import { customSources, onSourcesChange } from './source-store';
import { removeCustomSource, toggleCustomSource } from './source-switch';
import './source-list.css';

export function renderCustomSources(): void {
  const sources = customSources();
  const list = (isShown: (source: CustomSource) => boolean) => {
    const shown = sources.filter(isShown);
    return shown.length ? html`<div class="ui-group">${repeat(shown, ({ id }) => id, sourceRow)}</div>` : nothing;
  };
  draw(
    'customWmsOverlays',
    list(({ kind }) => kind !== 'wfs'),
  );
  draw(
    'customWfsOverlays',
    list(({ kind }) => kind === 'wfs'),
  );
}

const sourceRow = ({ id, name, visible }: CustomSource) => html`
  <div class="ui-row">
    <span class="ui-row-text"><span class="ui-row-label">${name}</span></span>
    <button
      type="button"
      class="ui-icon-btn"
      title=${translateText('Remove')}
      aria-label=${`${translateText('Remove')}: ${name}`}
      @click=${() => removeCustomSource(id)}
    >
      ${icon('close')}
    </button>
    <input
      type="checkbox"
      class="ui-switch"
      .checked=${visible}
      aria-label=${name}
      @change=${(event: Event) => toggleCustomSource(id, (event.target as HTMLInputElement).checked)}
    />
  </div>
`;

onSourcesChange(renderCustomSources);
onLocaleChange(renderCustomSources);
