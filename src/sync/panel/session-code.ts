/** Passing the session's code on, and taking it from a teammate's screen. */
import { APP_VERSION } from '../../core/app-version';
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { hasCamera, scanOneQrCode } from '../../exchange/qr/camera-scan';
import { drawQrCode } from '../../exchange/qr/draw-code';
import { cancelScan, scanInDialog } from '../../exchange/qr/scan-dialog';
import { copyText } from '../../ui/copy-text';
import { openDialogBox, qAlert } from '../../ui/dialogs';
import { html } from '../../ui/markup';
import { showToast } from '../../ui/toasts';
import { isOnThisDevice } from '../links/link-address';
import { loadSavedSession } from '../session/saved-session';
import { isValidSessionCode, normalizeSessionCode } from '../session/session-code';
import { getSessionCode } from '../session/team-session';
import { fillDefaultCallsign, joinSyncSession, setSessionCode } from './join-form';

export async function copySyncCode(): Promise<void> {
  const code = getSessionCode();
  if (!code) return;
  if (await copyText(code)) showToast(translateText('Session code copied: {code}', { code }));
  else showToast(translateText('Code: {code}', { code }), { type: 'warn' });
}

export async function shareSyncCode(): Promise<void> {
  const code = getSessionCode();
  if (!code) return;
  if (!navigator.share) return copySyncCode();
  const text = [
    translateText('Join my map session — code: {code}', { code }),
    localNetworkAdvice(),
    translateText('(needs QUARLITH {APP_VERSION} or newer)', { APP_VERSION }),
  ];
  const title = translateText('Join my QUARLITH session');
  await navigator.share({ title, text: text.filter(Boolean).join('\n') }).catch(() => {}); // the user has closed the sheet
}

/** A code alone leads to a session on the internet. Empty for a session that is there. */
function relayAddress(): string {
  const { transport, bridgeUrl } = loadSavedSession() ?? {};
  if (transport !== 'lan' || !bridgeUrl) return '';
  return isOnThisDevice(bridgeUrl) ? translateText("the relay's address") : bridgeUrl;
}

export function localNetworkAdvice(): string {
  const address = relayAddress();
  return address && translateText('To join, choose "Local network" and enter {address}', { address });
}

const state = moduleState(() => ({ closeQr: undefined as (() => void) | undefined }));

export const closeSyncQR = (): void => state.closeQr?.();

export async function showSyncQR(): Promise<void> {
  const code = getSessionCode();
  if (!code) return showToast(translateText('No active session'), { type: 'warn' });
  const address = relayAddress();
  const hint = address && translateText('Local network: choose it and enter {address} before scanning', { address });
  const closed = openDialogBox<void>('syncQrModal', undefined, (close) => {
    state.closeQr = close;
    return html`
      <h2 class="q-dlg-title">${translateText('Scan to join session')}</h2>
      <div class="map-qr-code"><canvas id="syncQrCanvas" role="img" aria-label=${translateText('QR code')}></canvas></div>
      <p class="sync-code sync-qr-text" translate="no">${code}</p>
      <p class="q-dlg-msg">${translateText('or share the code above')}</p>
      ${hint && html`<p class="sync-warning">${hint}</p>`}
      <div class="q-dlg-btns">
        <button type="button" class="q-dlg-btn primary" data-act="ok" @click=${closeSyncQR}>
          ${translateText('Done')}
        </button>
      </div>
    `;
  });
  try {
    const { encode } = await import('uqr');
    drawQrCode('syncQrCanvas', encode(code, { ecc: 'M', border: 2 }).data);
  } catch (error) {
    recordError(error, 'sync-qr');
    document.getElementById('syncQrCanvas')?.parentElement?.remove();
    const text = translateText('Could not generate the QR code — read out the session code instead.');
    showToast(text, { type: 'error', duration: 5000 });
  }
  await closed;
}

export const cancelSyncScan = cancelScan;

export async function scanSyncCode(): Promise<void> {
  if (!(await hasCamera())) {
    const message = translateText(
      "This device has no camera, so it cannot scan a session code. Type the code from your teammate's screen instead, or tap the shuffle button to start a new session.",
    );
    await qAlert(message, { title: translateText('No camera') });
    return;
  }
  const dialog = {
    prefix: 'syncScan',
    title: translateText('Scan a session code'),
    hint: translateText("Point the camera at the QR code shown on a teammate's Team Sync screen."),
  };
  try {
    const code = await scanInDialog(dialog, (video, signal) => scanOneQrCode(video, signal, isValidSessionCode));
    if (code) await joinScanned(normalizeSessionCode(code));
  } catch (error) {
    await explainFailure(error);
  }
}

async function joinScanned(code: string): Promise<void> {
  setSessionCode(code);
  fillDefaultCallsign();
  const text = translateText('Session code {code} scanned — connecting…', { code });
  showToast(text, { type: 'warn', duration: 3000 });
  await joinSyncSession();
}

async function explainFailure(error: unknown): Promise<void> {
  if (['NotAllowedError', 'SecurityError'].includes((error as Error)?.name)) {
    const message = translateText(
      'Camera permission is needed to scan a code. Enable it in Settings ▸ Enable Permissions, then try again.',
    );
    await qAlert(message, { title: translateText('Camera blocked') });
    return;
  }
  recordError(error, 'scan-session-code');
  const message = translateText("Could not read a session code. Type it from your teammate's screen instead.");
  await qAlert(message, { title: translateText('Scan failed') });
}
