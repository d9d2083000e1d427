/** Reads a map from another device's screen, and keeps it among the saved maps. */
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { qAlert, qConfirm } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { addSavedMap } from '../saved-maps/saved-maps';
import { renderSavedMapsList } from '../saved-maps/saved-maps-list';
import type { AnySnapshot } from '../saved-maps/snapshot';
import { hasCamera, scanMapQrCodes } from './camera-scan';
import { cancelScan, scanInDialog } from './scan-dialog';

export async function scanMapQR(): Promise<void> {
  if (!(await hasCamera())) {
    const message = translateText(
      'This device has no camera, so it cannot scan a shared map. You can still SHARE your own maps, and Import loads a .quarl file.',
    );
    await qAlert(message, { title: translateText('No camera') });
    return;
  }
  try {
    const dialog = { prefix: 'mapScan', title: translateText('Scan a shared map') };
    const map = await scanInDialog(dialog, (video, signal) => scanMapQrCodes(video, signal, showProgress));
    if (map) await offerMap(map);
  } catch (error) {
    recordError(error, 'scan-map');
    const message = translateText('Could not read that code: {error}', { error: errorText(error) });
    await qAlert(message, { title: translateText('Scan failed') });
  }
}

export { cancelScan as cancelMapScan };

function showProgress(count: number, total: number): void {
  const line = document.getElementById('mapScanProgress');
  if (line) line.textContent = total > 1 ? `${count} of ${total} captured` : translateText('Reading…');
}

async function offerMap(map: AnySnapshot): Promise<void> {
  const name = String(map.mapTitle || translateText('Shared map'));
  const count = translatePlural('{n} object.', '{n} objects.', map.objects.length);
  const question = `${translateText('Import "{name}"?', { name })}\n${count}`;
  const options = { title: translateText('Shared map received'), okLabel: translateText('Import') };
  if (!(await qConfirm(question, options))) return;
  await addSavedMap(name, map);
  await renderSavedMapsList();
  showToast(translateText('Imported "{name}"', { name }));
}
