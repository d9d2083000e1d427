/** Saves the map among the saved maps: under its title, or under a name that the user gives. */

import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { shownMapTitle } from '../../core/settings/map-title';
import { settings } from '../../core/settings/settings';
import { saveSettings } from '../../core/settings/settings-storage';
import { loadMapItems, persistMapItems } from '../../objects/store/persistence';
import { qPrompt, showChooser } from '../../ui/dialogs';
import { closePanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { addSavedMap, replaceSavedMap } from './saved-maps';
import { renderSavedMapsList } from './saved-maps-list';
import { nameUntitledMap, snapshotMap } from './snapshot';

export async function saveCurrentMap(): Promise<void> {
  const answer = await qPrompt(translateText('Save this map as'), {
    title: translateText('Save Map'),
    okLabel: translateText('Save'),
    defaultValue: shownMapTitle(),
  });
  const name = answer?.trim();
  if (!name) return;
  await report(async () => {
    await loadMapItems(); // right after the start
    await addSavedMap(name, snapshotMap());
    nameUntitledMap(name);
    showToast(translateText('"{v}" saved', { v: name }));
  });
}

/** The drawer stays open when that fails. */
export async function persistMapFromDrawer(): Promise<void> {
  const title = document.getElementById('mapTitle') as HTMLInputElement | null;
  const name = title?.value.trim() || 'Untitled Map';
  settings.mapTitle = name;
  await saveSettings();
  await report(async () => {
    if (!(await persistMapItems())) throw new Error('the map items were not saved');
    const result = await replaceOrAdd(name);
    if (!result) return;
    const message =
      result === 'updated' ? translateText('"{v}" updated', { v: name }) : translateText('"{v}" saved', { v: name });
    showToast(message, { type: 'warn', duration: 4000 }); // nothing else tells
    closePanel('drawer');
  });
}

/** Another device or tab can have put another map under this title. Null when the user saves neither. */
async function replaceOrAdd(name: string): Promise<string | null> {
  const result = await replaceSavedMap(name);
  if (result !== 'differs') return result;
  const choice = await showChooser({
    title: translateText('Save Map'),
    subtitle: translateText('Most items of the saved map "{name}" are not on the map now.', { name }),
    options: [
      { label: translateText('Keep both'), value: 'add' },
      { label: translateText('Replace the saved map'), value: 'replace' },
    ],
  });
  if (choice === 'replace') return replaceSavedMap(name, true);
  if (choice === 'add') await addSavedMap(name, snapshotMap());
  return choice && 'saved';
}

async function report(save: () => Promise<void>): Promise<void> {
  try {
    await save();
    await renderSavedMapsList();
  } catch (error) {
    recordError(error, 'save-map');
    const advice = translateText(
      '⚠ Could not save your map data — device storage may be full. Export a backup (Menu ▸ Map Items) to avoid losing work.',
    );
    showToast(advice, { type: 'error', duration: 9000 });
  }
}
