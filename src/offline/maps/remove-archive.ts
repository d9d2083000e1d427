import { deleteArchive, loadOfflineArchives } from '../../archives/archive-list';
import { forgetMountedArchive } from '../../archives/archive-reader';
import { attempt, recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import { scheduleSettingsSave } from '../../core/settings/settings-storage';
import { currentBaseKey, overlayLayers } from '../../map/basemaps/layer-catalogue';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { switchOverlay } from '../../map/overlays/overlay-switch';
import { changeBaseLayer } from '../../map/picker/basemap-switch';
import { registeredArchives } from '../../map/renderer/registered-archives';
import { refreshTerrainSource, terrainDemSource } from '../../map/renderer/terrain-source';
import { reloadMapStyle } from '../../map/styles/style-reload';
import { qConfirm } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';

/** Asks first. The map lets go of the archive before its file is deleted. */
export async function removeOfflineArchive(id: string): Promise<void> {
  const question = translateText(
    'Remove this offline map archive? The original .pmtiles file on your device is not affected — only the in-app copy.',
  );
  const title = translateText('Remove offline map');
  if (!(await qConfirm(question, { title, danger: true, okLabel: translateText('Remove') }))) return;
  try {
    await releaseArchive(id);
    await deleteArchive(id);
    showToast(translateText('Offline map removed'));
  } catch (error) {
    console.error('[archives] remove failed', error);
    recordError(error, 'remove-archive');
    const message = translateText('The offline map could not be removed: {error}', { error: errorText(error) });
    showToast(message, { type: 'error', duration: 8000 });
  }
  await loadOfflineArchives();
  await attempt('terrain-source', () => renewTerrain(id));
}

/** Takes the archive off the map and closes it. */
export async function releaseArchive(id: string): Promise<void> {
  const key = `archive:${id}`;
  if (currentBaseKey() === key) await changeBaseLayer('osm');
  else if (settings.baseLayer === key) {
    settings.baseLayer = currentBaseKey(); // the start could not open it, and would try again
    scheduleSettingsSave();
  }
  if (isOverlayOnMap(key)) switchOverlay(key, false);
  overlayLayers.delete(key);
  registeredArchives().delete(id);
  forgetMountedArchive(id);
}

/** When the map took its elevation from the archive, it finds another source. */
export async function renewTerrain(id: string): Promise<void> {
  if (terrainDemSource().url !== `pmtiles://${id}.pmtiles`) return;
  await refreshTerrainSource();
  await reloadMapStyle(currentBaseKey());
}
