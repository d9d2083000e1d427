/** Which ways to a mesh radio there are here. */
import { host } from '../../core/host';

export function getRadioCapabilities(): { bluetooth: boolean; usb: boolean; wifi: boolean } {
  const { kind, bluetooth, usbSerial } = host();
  const isPage = kind !== 'android';
  return {
    bluetooth: isPage ? Boolean(globalThis.navigator?.bluetooth) : Boolean(bluetooth),
    usb: isPage ? Boolean(globalThis.navigator?.serial) : Boolean(usbSerial),
    wifi: kind === 'desktop',
  };
}
