/** The list of the saved maps, with what can be done with each. */
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { formatDate, formatTime } from '../../core/i18n/locale-formatting';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { mapObjects } from '../../objects/store/object-store';
import { confirmForWholeMap } from '../../objects/whole-map';
import { qConfirm } from '../../ui/dialogs';
import { draw, html, icon, nothing, repeat } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { saveOrShareExport } from '../../ui/save-file';
import { closePanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { listSavedMaps, readSavedMap, removeSavedMap, type SavedMap, type SavedMapInfo } from './saved-maps';
import { openSnapshot } from './snapshot';

const shareMapQR = pageAction<[id: string]>('shareMapQR');

export async function renderSavedMapsList(): Promise<void> {
  try {
    const maps = await listSavedMaps();
    draw('savedMapsList', maps.length > 0 ? mapCards(maps.reverse()) : noMaps());
  } catch (error) {
    recordError(error, 'list-saved-maps');
    const text = translateText(
      'Your saved maps could not be read. They are still stored: reload the page to try again.',
    );
    draw('savedMapsList', html`<p class="ui-empty" role="alert">${text}</p>`);
  }
}

const noMaps = () => html`
  <div class="ui-empty">
    ${icon('map_layers', 46)}
    <p class="saved-maps-none">${translateText('No saved maps yet')}</p>
    <p>${translateText('Use the save button below to snapshot your current map')}</p>
  </div>
`;

const mapCards = (maps: SavedMapInfo[]) => html`
  <ul class="saved-maps-cards" role="list">
    ${repeat(maps, ({ id }) => id, mapCard)}
  </ul>
`;

function mapCard({ id, name, savedAt, objectCount }: SavedMapInfo) {
  const count = translatePlural('{n} object', '{n} objects', objectCount);
  const date = formatDate(savedAt, { month: 'short', day: 'numeric', year: 'numeric' });
  const button = (label: string, run: () => unknown, look = '') => html`
    <button type="button" class="ui-btn ${look}" aria-label="${label}: ${name}" @click=${run}>${label}</button>
  `;
  return html`
    <li class="saved-map">
      <h3 class="saved-map-name">${name}</h3>
      <p class="saved-map-info">${count} · ${date} ${formatTime(savedAt)}</p>
      <div class="saved-map-actions">
        ${button(translateText('Load'), () => loadSavedMap(id), 'primary')}
        ${shareMapQR.exists() ? button(translateText('Share'), () => shareMapQR(id)) : nothing}
        ${button(translateText('Export'), () => exportSavedMap(id))}
        <button
          type="button"
          class="ui-icon-btn saved-map-delete"
          aria-label="${translateText('Delete')}: ${name}"
          title=${translateText('Delete')}
          @click=${() => deleteSavedMap(id)}
        >
          ${icon('delete', 20)}
        </button>
      </div>
    </li>
  `;
}

/** Does something with a saved map, unless another page has deleted it meanwhile. */
export async function withSavedMap(
  id: string,
  failure: (error: string) => string,
  use: (map: SavedMap) => unknown,
): Promise<void> {
  try {
    const map = await readSavedMap(id);
    await (map ? use(map) : renderSavedMapsList());
  } catch (error) {
    recordError(error, 'saved-map');
    showToast(failure(translateText(errorText(error))), { type: 'error', duration: 8000 });
  }
}

export const unreadableMap = (error: string): string => translateText('Could not load this map: {error}', { error });

export const loadSavedMap = (id: string): Promise<void> =>
  withSavedMap(id, unreadableMap, async ({ name, data }) => {
    const words = { name };
    const question = [translateText('Load "{name}"?', words), translateText('Current unsaved changes will be lost.')];
    const n = mapObjects().length;
    if (n > 0) {
      const deletion = translatePlural(
        'The item on the map now will be deleted, except from saved maps.',
        'The {n} items on the map now will be deleted, except from saved maps.',
        n,
      );
      question.push(deletion);
    }
    const options = { title: translateText('Load saved map'), okLabel: translateText('Load') };
    if (!(await confirmForWholeMap(question.join('\n'), options))) return;
    const { unreadable, isSaved } = await openSnapshot(data, name);
    closePanel('savedMapsPanel');
    if (unreadable > 0) {
      const missing = translatePlural(
        '{n} object of this map could not be read and is missing',
        '{n} objects of this map could not be read and are missing',
        unreadable,
      );
      showToast(missing, { type: 'warn', duration: 8000 });
    } else if (isSaved) showToast(translateText('Loaded "{name}"', words));
  });

function confirmDeletion(name: string): Promise<boolean> {
  const question = translateText('Delete "{name}"?\nThis cannot be undone.', { name });
  const title = translateText('Delete saved map');
  return qConfirm(question, { title, okLabel: translateText('Delete'), danger: true });
}

export async function deleteSavedMap(id: string): Promise<void> {
  try {
    const map = (await listSavedMaps()).find((entry) => entry.id === id);
    if (map) {
      if (!(await confirmDeletion(map.name))) return;
      await removeSavedMap(id);
      showToast(translateText('"{name}" deleted', { name: map.name }));
    }
  } catch (error) {
    recordError(error, 'delete-saved-map');
    const text = translateText('Could not delete this map: {error}', { error: errorText(error) });
    showToast(text, { type: 'error', duration: 8000 });
  }
  await renderSavedMapsList();
  document.getElementById('savedMapsPanel')?.focus({ preventScroll: true }); // the button is gone
}

const fileNameOf = (name: string): string => `${name.replace(/[^\w -]/g, '_').replace(/\s+/g, '_')}.quarl`;

export const exportSavedMap = (id: string): Promise<void> =>
  withSavedMap(
    id,
    (error) => translateText('Export failed: {error}', { error }),
    (map) => saveOrShareExport(JSON.stringify(map, null, 2), fileNameOf(map.name), 'application/json'),
  );
