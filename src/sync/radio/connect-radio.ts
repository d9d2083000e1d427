/** Opens a mesh radio by the way that the user has chosen. */
import { host } from '../../core/host';
import type { BluetoothClient } from '../../core/host-plugins';
import { openRadio } from './radio-bridge';
import {
  createBleRadioLink,
  createDesktopWifiRadioLink,
  createNativeUsbRadioLink,
  createWebSerialRadioLink,
  type RadioLink,
} from './radio-link';

export type RadioLinkKind = 'bluetooth' | 'usb' | 'wifi';

/** Browsers have the same client as the phone. */
async function makeLink(kind: RadioLinkKind, address: string): Promise<RadioLink> {
  if (kind === 'wifi') return createDesktopWifiRadioLink(address.trim());
  const { usbSerial, bluetooth } = host();
  if (kind === 'usb') return usbSerial ? createNativeUsbRadioLink(usbSerial) : createWebSerialRadioLink();
  const client = bluetooth ?? (await import('@capacitor-community/bluetooth-le')).BleClient;
  return createBleRadioLink(client as BluetoothClient);
}

/** True when the radio was opened; `address` is for Wi-Fi alone. */
export const connectRadio = async (kind: RadioLinkKind, address = ''): Promise<boolean> =>
  openRadio(await makeLink(kind, address));
