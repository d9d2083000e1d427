/** Receivers on a cable or by Bluetooth, which tell positions in place of the device. */
import { quarlExternalGNSS } from './external-gnss';
import { initExternalGnssHotplug } from './receiver-plugging';

export { toggleExternalGnss } from './receiver-row';

export function start(): Promise<void> {
  Object.assign(globalThis, { quarlExternalGNSS });
  return initExternalGnssHotplug();
}
