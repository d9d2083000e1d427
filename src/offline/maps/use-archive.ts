/** Opens a saved map as the basemap, and moves the view to its area. */
import { offlineArchives } from '../../archives/archive-list';
import { type ArchiveRecord, tileAreaOf } from '../../archives/archive-record';
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { selectBase } from '../../map/basemaps/base-select';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { makeBounds } from '../../map/lat-lng-bounds';
import { currentMap } from '../../map/map-view';
import { changeBaseLayer, clearBaseSwitchError, lastBaseSwitchError } from '../../map/picker/basemap-switch';
import { closeLayersPanel } from '../../map/picker/layers-panel';
import { qConfirm } from '../../ui/dialogs';
import { closePanel } from '../../ui/sheets';
import { mapDataCheck } from './check-archive';

export async function useOfflineArchive(id: string): Promise<void> {
  const record = offlineArchives().find((archive) => archive.id === id);
  if (!record) return;
  const key = `archive:${id}`;
  selectBase(key);
  closePanel('settingsModal');
  closeLayersPanel();
  clearBaseSwitchError();
  await changeBaseLayer(key, { keepsView: isInView(record) });
  if (currentBaseKey() === key) goToArchiveArea(record);
  else if (lastBaseSwitchError()) await offerCheck(id, lastBaseSwitchError()); // else the user has chosen another map
}

async function offerCheck(id: string, error: unknown): Promise<void> {
  const reason = (error as Error).message || translateText('That saved map could not be opened.');
  const consequence = translateText('The map was left on the previous layer.');
  const wantsCheck = await qConfirm(`${reason}\n\n${consequence}`, {
    title: translateText('Could not open that saved map'),
    okLabel: translateText('Check it'),
    cancelLabel: translateText('Close'),
  });
  if (wantsCheck) await mapDataCheck(id);
}

export const hasBounds = ({ minLat, minLon, maxLat, maxLon }: ArchiveRecord): boolean =>
  [minLat, minLon, maxLat, maxLon].every(Number.isFinite);

/** Whether the map already shows the archive's area, at a zoom that the archive has. */
function isInView(record: ArchiveRecord): boolean {
  const map = currentMap();
  if (!map || !hasBounds(record)) return false;
  const { minLat, minLon, maxLat, maxLon } = tileAreaOf(record);
  const isInside = makeBounds(minLat, minLon, maxLat, maxLon).contains(map.getCenter());
  return isInside && map.getZoom() >= (record.minZoom ?? 0);
}

export function goToArchiveArea(record: ArchiveRecord): void {
  const map = currentMap();
  if (!map || !hasBounds(record) || isInView(record)) return;
  const { minLat, minLon, maxLat, maxLon } = tileAreaOf(record);
  const { minZoom = 0, maxZoom } = record;
  try {
    const corners: [number, number, number, number] = [minLon, minLat, maxLon, maxLat];
    const camera = map.cameraForBounds(corners, { padding: 32, maxZoom });
    if (camera) map.jumpTo({ ...camera, zoom: Math.max(camera.zoom ?? 0, minZoom) });
  } catch (error) {
    recordError(error, 'archive-goto');
    console.warn('[archive] could not move to saved area', error);
  }
}
