import { deleteArchive, loadOfflineArchives } from '../../archives/archive-list';
import { forgetMountedArchive } from '../../archives/archive-reader';
import { qConfirm } from '../../core/dialogs';
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { showToast } from '../../core/toasts';
import { changeBaseLayer } from '../../map/basemaps/basemap-switch';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { isOverlayOnMap, stackToggleOff } from '../../map/picker/stack-hooks';
import { registeredArchives } from '../../map/styles/registered-archives';

/** Asks first. The map lets go of the archive before its file is deleted. */
export async function removeOfflineArchive(id: string): Promise<void> {
  const question = translateText(
    'Remove this offline map archive? The original .pmtiles file on your device is not affected — only the in-app copy.',
  );
  const title = translateText('Remove offline map');
  if (!(await qConfirm(question, { title, danger: true, okLabel: translateText('Remove') }))) return;
  try {
    await takeOffMap(`archive:${id}`);
    registeredArchives().delete(id);
    forgetMountedArchive(id);
    await deleteArchive(id);
    showToast(translateText('Offline map removed'));
  } catch (error) {
    console.error('[archives] remove failed', error);
    recordError(error, 'remove-archive');
    const message = translateText('The offline map could not be removed: {error}', { error: (error as Error).message });
    showToast(message, { type: 'error', duration: 8000 });
  }
  await loadOfflineArchives();
}

async function takeOffMap(key: string): Promise<void> {
  if (currentBaseKey() === key) await changeBaseLayer('osm');
  if (isOverlayOnMap(key)) stackToggleOff(key);
}
