/** Shows a saved map as codes, for another phone's camera. */
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { openDialogBox, qAlert } from '../../ui/dialogs';
import { html, nothing } from '../../ui/markup';
import { showToast } from '../../ui/toasts';
import type { SavedMap } from '../saved-maps/saved-maps';
import { unreadableMap, withSavedMap } from '../saved-maps/saved-maps-list';
import { titleOf } from '../saved-maps/snapshot';
import { drawQrCode } from './draw-code';
import { encodeMapQrFrames } from './map-frames';
import './qr-dialogs.css';

const frameTime = 250;
/** In modules of the code. */
const quietZone = 2;
const state = moduleState(() => ({ isPaused: false, close: undefined as (() => void) | undefined }));

export const shareMapQR = (id: string): Promise<void> => withSavedMap(id, unreadableMap, showCodes);

async function showCodes(map: SavedMap): Promise<void> {
  const frames = await encodeMap(map);
  if (!frames) return;
  try {
    const { encode } = await import('uqr');
    const closing = openShareDialog(map.name, frames.length > 1);
    const showFrame = (index: number): void => {
      drawQrCode('mapQrCanvas', encode(frames[index], { ecc: 'M', border: quietZone }).data);
      if (frames.length > 1) setText('mapQrProgress', `part ${index + 1} of ${frames.length}`);
    };
    await showInTurn(frames.length, showFrame, closing);
  } catch (error) {
    recordError(error, 'map-qr');
    console.warn('[map-qr] frame render failed', error);
    showToast(translateText('Could not draw the QR code for this map.'), { type: 'error', duration: 5000 });
    closeMapQR();
  }
}

async function encodeMap({ name, data }: SavedMap): Promise<string[] | null> {
  try {
    return await encodeMapQrFrames({ ...data, mapTitle: titleOf(data, name) });
  } catch (error) {
    const message = translateText('This map is too large to share by QR code: {error}', { error: errorText(error) });
    await qAlert(message, { title: translateText('Cannot share') });
    return null;
  }
}

/** Ends when the dialog has been closed. */
function showInTurn(count: number, show: (index: number) => void, closing: Promise<void>): Promise<void> {
  show(0);
  if (count === 1) return closing;
  return new Promise((resolve, reject) => {
    let index = 0;
    const timer = setInterval(() => {
      if (state.isPaused) return;
      index = (index + 1) % count;
      try {
        show(index);
      } catch (error) {
        clearInterval(timer);
        reject(error);
      }
    }, frameTime);
    void closing.then(() => {
      clearInterval(timer);
      resolve();
    });
  });
}

function openShareDialog(name: string, isSeries: boolean): Promise<void> {
  state.isPaused = false;
  return openDialogBox<void>('mapQrModal', undefined, (close) => {
    state.close = close;
    return html`
      <h2 id="mapQrTitle" class="q-dlg-title">${name}</h2>
      <p id="mapQrHint" class="q-dlg-msg">
        ${
          isSeries
            ? translateText('Hold the other device steady until it has every part.')
            : translateText('Open Saved Maps ▸ Scan on the other device.')
        }
      </p>
      <div class="map-qr-code"><canvas id="mapQrCanvas" role="img" aria-label=${translateText('QR code')}></canvas></div>
      <p id="mapQrProgress" class="map-qr-progress"></p>
      <div class="q-dlg-btns">
        ${
          isSeries
            ? html`<button type="button" id="mapQrPause" class="q-dlg-btn" @click=${toggleMapQRPause}>
                ${translateText('Pause')}
              </button>`
            : nothing
        }
        <button type="button" class="q-dlg-btn primary" data-act="ok" @click=${closeMapQR}>
          ${translateText('Done')}
        </button>
      </div>
    `;
  });
}

const setText = (id: string, text: string): void => {
  const element = document.getElementById(id);
  if (element) element.textContent = text;
};

export function toggleMapQRPause(): void {
  state.isPaused = !state.isPaused;
  setText('mapQrPause', state.isPaused ? translateText('Resume') : translateText('Pause'));
}

export const closeMapQR = (): void => state.close?.();
