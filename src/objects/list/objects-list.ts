/** The Map Items panel. */

import { translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { oncePerFrame } from '../../core/timing';
import { qConfirm } from '../../ui/dialogs';
import { html } from '../../ui/markup';
import { isPanelOpen, openPanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { deleteObjects } from '../store/deletion';
import { mapObjects, objectFolders, onObjectsChange, storeRevision } from '../store/object-store';
import { withWarnings } from '../whole-map';
import { filterItems, type ListEntry, listEntries } from './list-entries';
import { showEntries, showNoEntries } from './list-view';
import './objects-list.css';

const state = moduleState(() => ({
  /** In lower case. */
  filter: '',
  listed: undefined as { revision: number; filter: string; entries: ListEntry[] } | undefined,
}));

/** An open panel has its rows: empty or old ones would pass for the map's items. */
export function openObjPanel(): void {
  openPanel('objPanel');
  renderObjectsList();
}

export function filterObjects(text: unknown): void {
  state.filter = String(text ?? '');
  document.getElementById('objScroll')?.scrollTo(0, 0);
  renderObjectsList();
}

/** Shows the number of items, and the list when it is open. From the first time on, this follows every change. */
export function renderObjectsList(): void {
  onObjectsChange(renderSoon);
  const total = mapObjects().length;
  for (const id of ['objCount', 'objCountLayers']) {
    const count = document.getElementById(id);
    if (count) count.textContent = total > 0 ? `(${total})` : '';
  }
  if (!isPanelOpen('objPanel')) return;
  document.getElementById('objToolbar')?.classList.toggle('no-items', total === 0);
  const entries = currentEntries(total > 0 ? state.filter : ''); // without items the filter's field is hidden
  if (entries.length > 0) showEntries(entries);
  else showNoEntries(noMatch());
}

/** Grouping thousands of items is a good part of what opening the panel takes, and mostly they haven't changed. */
function currentEntries(filter: string): ListEntry[] {
  const revision = storeRevision();
  if (state.listed?.revision !== revision || state.listed.filter !== filter) {
    state.listed = { revision, filter, entries: listEntries(filter) };
  }
  return state.listed.entries;
}

const noMatch = () => html`<p class="ui-empty">${translateText('No objects match the filter.')}</p>`;

const renderSoon = oncePerFrame(renderObjectsList);

/** Deletes what the filter shows. Without a filter, the folders go too. */
export async function deleteAllObjects(): Promise<void> {
  const { filter } = state;
  const items = filterItems(filter);
  if (items.length === 0) {
    showToast(translateText('There is nothing to delete'), { type: 'warn' });
    return;
  }
  const isFiltered = items.length < mapObjects().length;
  const question = deleteQuestion(items.length, isFiltered ? filter : '');
  const isSure = await qConfirm(withWarnings(question), {
    title: isFiltered ? translateText('Delete filtered items') : translateText('Delete all items'),
    okLabel: translateText('Delete'),
    danger: true,
  });
  if (!isSure) return;
  const n = items.length;
  const label = translatePlural('Deleted {n} item', 'Deleted {n} items', n);
  deleteObjects(items, { label, withFolders: !isFiltered });
  showToast(translatePlural('Deleted {ids} item', 'Deleted {ids} items', n, { ids: n }), { type: 'success' });
}

function deleteQuestion(n: number, filter: string): string {
  if (filter) {
    return translatePlural('Delete the {n} item matching “{filter}”?', 'Delete the {n} items matching “{filter}”?', n, {
      filter,
    });
  }
  return objectFolders().length > 0
    ? translatePlural('Delete all {n} map item and every folder?', 'Delete all {n} map items and every folder?', n)
    : translatePlural('Delete all {n} map item?', 'Delete all {n} map items?', n);
}
