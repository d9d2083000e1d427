/** Devices on Bluetooth Low Energy that carry bytes as a cable does: through the browser, or the Android shell. */
import { errorText } from '../error-text';
import type { BluetoothClient } from '../host-plugins';
import { markForTranslation, translateText } from '../i18n/translation';
import { type BytePort, createBytePort, type Line, type PortInfo } from './byte-port';

/** A service with the characteristic that sends to the app, and the one that takes what the app sends. */
export type BluetoothProfile = { name: string; service: string; notify: string; write: string };

/** In the order in which they are tried. */
export const serialProfiles: BluetoothProfile[] = [
  {
    name: 'Nordic UART',
    service: '6e400001-b5a3-f393-e0a9-e50e24dcca9e',
    notify: '6e400003-b5a3-f393-e0a9-e50e24dcca9e',
    write: '6e400002-b5a3-f393-e0a9-e50e24dcca9e',
  },
  {
    name: 'HM-10 serial',
    service: '0000ffe0-0000-1000-8000-00805f9b34fb',
    notify: '0000ffe1-0000-1000-8000-00805f9b34fb',
    write: '0000ffe1-0000-1000-8000-00805f9b34fb',
  },
];

const noDevice = markForTranslation('No Bluetooth device supplied');
const disconnected = markForTranslation('Bluetooth device disconnected');
/** What every connection lets through at once. */
const longestValue = 20;

export function createWebBluetoothPort({ device }: { device?: BluetoothDevice }): BytePort {
  return createBytePort({ label: translateText('Bluetooth LE'), hardware: device }, async (line) => {
    const gatt = device?.gatt;
    if (!gatt) throw new Error(noDevice);
    line.onClose(() => gatt.disconnect()); // also ends an attempt to connect
    const server = await gatt.connect();
    const info = await openFirstProfile(async (profile) => {
      const service = await server.getPrimaryService(profile.service);
      const characteristic = await service.getCharacteristic(profile.notify);
      const receive = (): void => {
        if (characteristic.value) line.receive(characteristic.value as DataView<ArrayBuffer>);
      };
      characteristic.addEventListener('characteristicvaluechanged', receive);
      line.onClose(() => characteristic.removeEventListener('characteristicvaluechanged', receive));
      await characteristic.startNotifications();
      line.onClose(() => characteristic.stopNotifications());
      writeInPieces(line, async (piece) => {
        await (await service.getCharacteristic(profile.write)).writeValue(piece);
      });
    });
    const fail = (): void => line.fail(new Error(disconnected));
    device.addEventListener('gattserverdisconnected', fail);
    line.onClose(() => device.removeEventListener('gattserverdisconnected', fail));
    return { ...info, ...(device.name && { name: device.name }) };
  });
}

type NativeBluetoothOptions = { client?: BluetoothClient; deviceId?: string };

export function createNativeBluetoothPort({ client, deviceId }: NativeBluetoothOptions): BytePort {
  return createBytePort({ label: translateText('Bluetooth LE (native)'), hardware: deviceId }, async (line) => {
    if (!client) throw new Error(markForTranslation('Bluetooth LE plugin unavailable'));
    if (!deviceId) throw new Error(noDevice);
    line.onClose(() => client.disconnect(deviceId));
    await client.connect(deviceId, () => line.fail(new Error(disconnected)));
    return openFirstProfile(async ({ service, notify, write }) => {
      await client.startNotifications(deviceId, service, notify, (value) => line.receive(value));
      line.onClose(() => client.stopNotifications(deviceId, service, notify));
      writeInPieces(line, ({ buffer }) => client.write(deviceId, service, write, new DataView(buffer)));
    });
  });
}

const writeInPieces = (line: Line, send: (piece: Uint8Array<ArrayBuffer>) => Promise<void>): void =>
  line.onWrite(async (bytes) => {
    for (let start = 0; start < bytes.length; start += longestValue) {
      await send(bytes.slice(start, start + longestValue));
    }
  });

async function openFirstProfile(open: (profile: BluetoothProfile) => Promise<void>): Promise<PortInfo> {
  const attempts: string[] = [];
  for (const profile of serialProfiles) {
    try {
      await open(profile);
      return { label: translateText('Bluetooth LE ({v})', { v: profile.name }), service: profile.service };
    } catch (error) {
      attempts.push(`${profile.name}: ${errorText(error)}`);
    }
  }
  throw new Error(`No NMEA service on this device. Tried — ${attempts.join('; ')}`);
}
