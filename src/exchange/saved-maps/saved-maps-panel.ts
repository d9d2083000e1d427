/** The panel of the saved maps, and bringing one in from a file. */
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import { qAlert } from '../../ui/dialogs';
import { closePanel, openPanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { addSavedMapFile } from './saved-maps';
import { renderSavedMapsList } from './saved-maps-list';
import './saved-maps-panel.css';

export function openSavedMapsPanel(): void {
  openPanel('savedMapsPanel');
  void renderSavedMapsList();
}

export const closeSavedMapsPanel = (): void => closePanel('savedMapsPanel');

const fileChooser = () => document.getElementById('importSavedMapFile') as HTMLInputElement | null;

export const importSavedMap = (): void => fileChooser()?.click();

export const listenToFileChooser = (): void => fileChooser()?.addEventListener('change', handleImportSavedMap);

async function handleImportSavedMap({ target }: Event): Promise<void> {
  const chooser = target as HTMLInputElement;
  const [file] = chooser.files ?? [];
  if (!file) return;
  try {
    const { name } = await addSavedMapFile(await file.text(), file.name);
    showToast(translateText('Imported "{name}"', { name }));
    await renderSavedMapsList();
  } catch (error) {
    recordError(error, 'import-saved-map');
    const message = translateText('Failed to import map: {error}', { error: translateText(errorText(error)) });
    await qAlert(message, { title: translateText('Import error') });
  } finally {
    chooser.value = ''; // so that the same file can be chosen again
  }
}
