/** Receivers on Bluetooth Low Energy: through the browser, or through the Android shell. */
import { errorText } from '../../core/error-text';
import type { BluetoothClient } from '../../core/host-plugins';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { createTransport, type GnssTransport, type LinkInfo, lostLink } from './gnss-transport';

/**
 * `service` and `notify` are the GATT UUIDs handed to the Bluetooth calls. `name` goes into the
 * link's label and into the text of a failed attempt.
 */
type NmeaProfile = { name: string; service: string; notify: string };

/** The services under which devices send serial text, in the order in which they are tried. */
const nmeaProfiles: NmeaProfile[] = [
  {
    name: 'Nordic UART',
    service: '6e400001-b5a3-f393-e0a9-e50e24dcca9e',
    notify: '6e400003-b5a3-f393-e0a9-e50e24dcca9e',
  },
  {
    name: 'HM-10 serial',
    service: '0000ffe0-0000-1000-8000-00805f9b34fb',
    notify: '0000ffe1-0000-1000-8000-00805f9b34fb',
  },
];

/** A page may use only the services that it named when the user chose the device. */
export const nmeaServices = nmeaProfiles.map(({ service }) => service);

const noDevice = markForTranslation('No Bluetooth device supplied');
const disconnected = markForTranslation('Bluetooth device disconnected');

/**
 * Each step registers with `link.onClose` what undoes it, so a link that breaks off halfway leaves
 * no listener or connection behind for the steps it has taken.
 */
export function createWebBluetoothTransport({ device }: { device?: BluetoothDevice }): GnssTransport {
  return createTransport(translateText('Bluetooth LE'), async (link) => {
    const gatt = device?.gatt;
    if (!gatt) throw new Error(noDevice);
    link.onClose(() => gatt.disconnect()); // also ends an attempt to connect
    const server = await gatt.connect();
    const info = await openFirstProfile(async ({ service, notify }) => {
      const characteristic = await (await server.getPrimaryService(service)).getCharacteristic(notify);
      // The event brings no bytes itself. They are read from `characteristic.value`, which the
      // browser replaces with each notification and which is empty before the first.
      const receive = (): void => {
        if (characteristic.value) link.receive(characteristic.value as DataView<ArrayBuffer>);
      };
      // Listening starts before the notifications do, so that the first piece of text isn't
      // missed.
      characteristic.addEventListener('characteristicvaluechanged', receive);
      link.onClose(() => characteristic.removeEventListener('characteristicvaluechanged', receive));
      await characteristic.startNotifications();
      // Registered after the start has succeeded, as there is nothing to stop for a profile that
      // failed.
      link.onClose(() => characteristic.stopNotifications());
    });
    const fail = (): void => link.fail(lostLink(disconnected));
    // Reached when a profile is open. If none opens, `openFirstProfile` throws and the caller
    // learns of it from that error instead.
    device.addEventListener('gattserverdisconnected', fail);
    link.onClose(() => device.removeEventListener('gattserverdisconnected', fail));
    // A device without a name adds no `name` key, rather than one that is undefined.
    return { ...info, ...(device.name && { name: device.name }) };
  });
}

type NativeBleOptions = { client?: BluetoothClient; deviceId?: string };

export function createNativeBleTransport({ client, deviceId }: NativeBleOptions): GnssTransport {
  return createTransport(translateText('Bluetooth LE (native)'), async (link) => {
    if (!client) throw new Error(markForTranslation('Bluetooth LE plugin unavailable'));
    if (!deviceId) throw new Error(noDevice);
    // Stands before `connect`, so that closing also reaches a connection that is still being made.
    link.onClose(() => client.disconnect(deviceId));
    await client.connect(deviceId, () => link.fail(lostLink(disconnected)));
    return openFirstProfile(async ({ service, notify }) => {
      await client.startNotifications(deviceId, service, notify, (value) => link.receive(value));
      link.onClose(() => client.stopNotifications(deviceId, service, notify));
    });
  });
}

/**
 * Tries the profiles one after the other and keeps the first whose `open` succeeds. A device with
 * just the `0000ffe0` service fails the first attempt, opens the second and gets the label
 * "Bluetooth LE (HM-10 serial)". An error here means "try the next", so `open` has to throw when a
 * profile doesn't fit.
 */
async function openFirstProfile(open: (profile: NmeaProfile) => Promise<void>): Promise<LinkInfo> {
  const attempts: string[] = [];
  for (const profile of nmeaProfiles) {
    try {
      await open(profile);
      return { label: translateText('Bluetooth LE ({v})', { v: profile.name }), service: profile.service };
    } catch (error) {
      attempts.push(`${profile.name}: ${errorText(error)}`);
    }
  }
  // Names each profile with its own error, since the last error alone wouldn't tell why the
  // earlier ones failed.
  throw new Error(`No NMEA service on this device. Tried — ${attempts.join('; ')}`);
}
