/** Connects receivers without being asked: at the start, and when one is plugged in. */
import { host } from '../../core/host';
import { translateText } from '../../core/i18n/translation';
import { showToast } from '../../ui/toasts';
import { quarlExternalGNSS } from './external-gnss';
import { usualBaudRate } from './gnss-transport';
import { findReceiver, followReceiverRow, refreshReceiverRow } from './receiver-row';
import { isKeptOff, readSavedReceiver } from './saved-receiver';

/** True when the remembered receiver hangs on one of the ports and is connected now. */
export async function reconnectRememberedReceiver(ports: SerialPort[]): Promise<boolean> {
  const saved = readSavedReceiver();
  if (!saved || quarlExternalGNSS.isActive() || host().usbSerial) return false;
  const port = saved.usbVendorId
    ? ports.find((one) => isSameDevice(one.getInfo(), saved))
    : ports.length === 1 && ports[0];
  if (!port) return false;
  try {
    await quarlExternalGNSS.connect({ baudRate: Number(saved.baudRate) || usualBaudRate, port });
    return true;
  } catch {
    return false; // The user has not asked for it; the row in the settings tells.
  } finally {
    refreshReceiverRow();
  }
}

type UsbIds = { usbVendorId?: number | null; usbProductId?: number | null };
const isSameDevice = (a: UsbIds, b: UsbIds): boolean =>
  a.usbVendorId === b.usbVendorId && a.usbProductId === b.usbProductId;

/** True when a receiver talks on one of the ports and is connected now. */
export async function autoConnectReceiver(ports: SerialPort[]): Promise<boolean> {
  if (quarlExternalGNSS.isSearching() || quarlExternalGNSS.isActive() || isKeptOff()) return false;
  for (const port of ports) {
    if (quarlExternalGNSS.isActive()) return true;
    try {
      if ((await findReceiver(port)).outcome === 'found') return true;
    } catch {
      // The next port may be free.
    }
  }
  return false;
}

/** In the desktop shell any port that the page may use can have the receiver; a browser's user has chosen one. */
async function connectAny(ports: SerialPort[]): Promise<void> {
  if (!(await reconnectRememberedReceiver(ports)) && host().kind === 'desktop') await autoConnectReceiver(ports);
}

export async function initExternalGnssHotplug(): Promise<void> {
  refreshReceiverRow();
  followReceiverRow();
  const { serial } = navigator;
  if (host().kind === 'android' || !serial) return;
  serial.addEventListener('connect', ({ target }) => connectAny([target as SerialPort]));
  serial.addEventListener('disconnect', ({ target }) => noticeUnplugged(target as SerialPort));
  await connectAny(await quarlExternalGNSS.grantedPorts());
}

/** It stays remembered, so that it connects when it is plugged in again. */
async function noticeUnplugged(port: SerialPort): Promise<void> {
  const { info } = quarlExternalGNSS.status();
  const isOnCable = info?.baudRate !== undefined;
  if (!isOnCable || (info.usbVendorId !== undefined && !isSameDevice(port.getInfo(), info))) return;
  await quarlExternalGNSS.disconnect();
  refreshReceiverRow();
  showToast(translateText('GPS receiver unplugged. Plug it back in and it reconnects.'), {
    type: 'warn',
    duration: 6000,
  });
}
