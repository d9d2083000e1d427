/** Reads a map from another device's screen, and keeps it among the saved maps. */
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { openDialogBox, qAlert, qConfirm } from '../../ui/dialogs';
import { html } from '../../ui/markup';
import { showToast } from '../../ui/toasts';
import { addSavedMap } from '../saved-maps/saved-maps';
import { renderSavedMapsList } from '../saved-maps/saved-maps-list';
import type { AnySnapshot } from '../saved-maps/snapshot';
import { hasCamera, scanMapQrCodes } from './camera-scan';
import './qr-dialogs.css';

const state = moduleState(() => ({ cancel: undefined as (() => void) | undefined }));

export async function scanMapQR(): Promise<void> {
  if (!(await hasCamera())) {
    const message = translateText(
      'This device has no camera, so it cannot scan a shared map. You can still SHARE your own maps, and Import loads a .quarl file.',
    );
    await qAlert(message, { title: translateText('No camera') });
    return;
  }
  try {
    const map = await scanInDialog();
    if (map) await offerMap(map);
  } catch (error) {
    recordError(error, 'scan-map');
    const message = translateText('Could not read that code: {error}', { error: errorText(error) });
    await qAlert(message, { title: translateText('Scan failed') });
  }
}

/** Null when the user has closed the dialog. */
async function scanInDialog(): Promise<AnySnapshot | null> {
  const scan = new AbortController();
  const closeDialog = openScanDialog(scan);
  try {
    const video = document.getElementById('mapScanVideo') as HTMLVideoElement;
    return await scanMapQrCodes(video, scan.signal, showProgress);
  } catch (error) {
    if (scan.signal.aborted) return null;
    throw error;
  } finally {
    closeDialog();
  }
}

export const cancelMapScan = (): void => state.cancel?.();

/** Closing the dialog in any way ends the scan. */
function openScanDialog(scan: AbortController): () => void {
  let closeDialog = (): void => {};
  const closed = openDialogBox<void>('mapScanModal', undefined, (close) => {
    closeDialog = close;
    state.cancel = close;
    return html`
      <h2 class="q-dlg-title">${translateText('Scan a shared map')}</h2>
      <video id="mapScanVideo" class="map-scan-video" playsinline muted></video>
      <p id="mapScanProgress" class="map-qr-progress" role="status">${translateText('Looking for a code…')}</p>
      <div class="q-dlg-btns">
        <button type="button" class="q-dlg-btn" data-act="ok" @click=${cancelMapScan}>${translateText('Cancel')}</button>
      </div>
    `;
  });
  void closed.then(() => scan.abort());
  return closeDialog;
}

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
