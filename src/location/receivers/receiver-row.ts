/** The external receiver in the settings: how it is doing, and the button that connects it. */
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { showToast } from '../../ui/toasts';
import type { BaudDetection } from './baud-detection';
import { quarlExternalGNSS } from './external-gnss';
import { keepOff, saveReceiver } from './saved-receiver';

const refreshInterval = 2000;

/** These stand in English in every language, as does what `receiverStatusText` puts together. */
const noSerial = 'This browser cannot open serial ports. Use the QUARLITH desktop app, Chrome or Edge.';
const notFoundTexts = {
  garbage:
    'That port is sending data, but not GPS data. Pick the other port if there is one, or check the receiver is set to NMEA output.',
  silent: 'No data came from that port. Check the receiver is powered and plugged in, then try again.',
};

const busyPort = markForTranslation(
  'The port is busy. Close any other program using the receiver (u-center, another map app) and try again.',
);
const portErrors = new Map([
  [
    'NotFoundError',
    markForTranslation(
      'No receiver was chosen. If none was listed, check that it appears under Ports (COM & LPT) in Device Manager. Some receivers need the maker’s driver.',
    ),
  ],
  ['NetworkError', busyPort],
  ['InvalidStateError', busyPort],
  ['SecurityError', markForTranslation('Access to serial ports was blocked.')],
]);

/** The speed that is being tried, while the receiver is sought. */
const state = moduleState(() => ({ triedRate: null as number | null }));

export function receiverStatusText(): string {
  const { state: link, ageMs, nmea } = quarlExternalGNSS.status();
  if (quarlExternalGNSS.isSearching() && state.triedRate) {
    return translateText('Finding the receiver’s speed · trying {rate} baud…', { rate: state.triedRate });
  }
  if (!quarlExternalGNSS.isActive()) {
    return link === 'connecting' ? 'Connecting…' : translateText('Not connected · USB receivers work offline');
  }
  if (link === 'live') {
    const satellites = nmea?.satellitesUsed == null ? '' : ` · ${nmea.satellitesUsed} satellites`;
    return `Connected${satellites} · fix ${Math.round((ageMs ?? 0) / 1000)}s ago`;
  }
  if (link === 'stale') {
    return ageMs === null
      ? translateText('Connected · no fix yet, needs a clear view of the sky')
      : translateText('Connected · fix lost, check the antenna');
  }
  if (link === 'error') return translateText('Receiver stopped responding. Unplug it and plug it back in');
  return translateText('Connected · waiting for data');
}

export function serialErrorText(error: unknown): string {
  const name = error instanceof Error || error instanceof DOMException ? error.name : '';
  return translateText(portErrors.get(name) ?? errorText(error));
}

export function refreshReceiverRow(): void {
  const row = document.getElementById('extGnssRow');
  const status = document.getElementById('extGnssSub');
  const button = document.getElementById('extGnssBtn') as HTMLButtonElement | null;
  if (!row || !status || !button) return;
  row.hidden = !quarlExternalGNSS.supported();
  status.textContent = receiverStatusText();
  button.textContent = quarlExternalGNSS.isActive() ? translateText('Disconnect') : translateText('Connect');
  button.ariaDisabled = String(quarlExternalGNSS.isSearching());
}

/** Keeps the row up to date while it can be seen. */
export function followReceiverRow(): void {
  const row = document.getElementById('extGnssRow');
  if (!row) return;
  let refreshing: ReturnType<typeof setInterval> | undefined;
  const observer = new IntersectionObserver((changes) => {
    clearInterval(refreshing);
    if (!changes.at(-1)?.isIntersecting) return;
    refreshReceiverRow();
    refreshing = setInterval(refreshReceiverRow, refreshInterval);
  });
  observer.observe(row);
}

/** Looks for the receiver on the port, which the user chooses if none is given. One that is found connects by itself from now on. */
export async function findReceiver(port?: SerialPort): Promise<BaudDetection> {
  try {
    const detection = await quarlExternalGNSS.autoDetectBaud(port, undefined, ({ rate }) => {
      state.triedRate = rate;
      refreshReceiverRow();
    });
    if (detection.rate) {
      const { usbVendorId = null, usbProductId = null } = quarlExternalGNSS.status().info ?? {};
      saveReceiver({ baudRate: detection.rate, usbVendorId, usbProductId });
    }
    return detection;
  } finally {
    state.triedRate = null;
    refreshReceiverRow();
  }
}

/** Connects or disconnects, and says what came of it. */
export async function toggleExternalGnss(): Promise<string> {
  if (quarlExternalGNSS.isSearching()) return receiverStatusText();
  if (quarlExternalGNSS.isActive()) {
    await quarlExternalGNSS.disconnect();
    saveReceiver(null);
    keepOff(true);
    refreshReceiverRow();
    return 'disconnected';
  }
  if (!quarlExternalGNSS.supported()) return warn(noSerial, 8000);
  keepOff(false);
  try {
    const { outcome, rate } = await findReceiver();
    return outcome === 'found' ? `connected at ${rate} baud` : warn(notFoundTexts[outcome], 10_000);
  } catch (error) {
    recordError(error, 'external-gnss');
    return warn(serialErrorText(error), 10_000);
  }
}

function warn(text: string, duration: number): string {
  showToast(text, { type: 'warn', duration });
  return text;
}
