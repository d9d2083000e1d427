/** The characteristics of a Bluetooth device's service, through the browser or the Android shell. */
import type { BluetoothClient } from '../../core/host-plugins';
import { markForTranslation } from '../../core/i18n/translation';
import type { Line } from '../../core/ports/byte-port';

type Value = DataView<ArrayBuffer>;

/** The characteristics are named by UUIDs in lower case. */
export type BluetoothService = {
  deviceName: string;
  read(characteristic: string): Promise<Value>;
  /**
   * What the promise resolves to differs between browser and shell, so callers should only wait
   * for it.
   */
  write(characteristic: string, value: Value): Promise<unknown>;
  subscribe(characteristic: string, take: (value: Value) => void): Promise<void>;
};

/**
 * Stands in wherever a device tells no name of its own.
 */
export const standardName = 'Bluetooth device';
const disconnected = markForTranslation('The Bluetooth device disconnected.');

/**
 * Each cleanup is handed to the line before the step that it undoes, so a connection that fails
 * halfway has already registered what must be released.
 */
export async function connectInBrowser(device: BluetoothDevice, uuid: string, line: Line): Promise<BluetoothService> {
  // One function object serves both adding and removing; a fresh closure in `removeEventListener`
  // would remove nothing.
  const fail = (): void => line.fail(new Error(disconnected));
  device.addEventListener('gattserverdisconnected', fail);
  line.onClose(() => device.removeEventListener('gattserverdisconnected', fail));
  line.onClose(() => device.gatt?.disconnect());
  const server = await device.gatt?.connect();
  const service = await server?.getPrimaryService(uuid);
  // Reached when the device has no `gatt`, as the optional calls then yield undefined. A service
  // that the device lacks makes `getPrimaryService` reject by itself.
  if (!service) throw new Error(disconnected);
  const found = new Map<string, Promise<BluetoothRemoteGATTCharacteristic>>();
  // Keeps the promise and not its result, so two calls for the same characteristic share one
  // lookup even when the second comes before the first has ended.
  const find = (name: string): Promise<BluetoothRemoteGATTCharacteristic> => {
    const characteristic = found.get(name) ?? service.getCharacteristic(name);
    found.set(name, characteristic);
    return characteristic;
  };
  return {
    deviceName: device.name || standardName,
    read: async (name) => (await (await find(name)).readValue()) as Value,
    async write(name, value) {
      const characteristic = await find(name);
      // A characteristic without the `write` property doesn't take a write with response, so it
      // gets the kind that isn't acknowledged.
      return characteristic.properties.write
        ? characteristic.writeValueWithResponse(value)
        : characteristic.writeValueWithoutResponse(value);
    },
    async subscribe(name, take) {
      const characteristic = await find(name);
      const tell = (): void => {
        // `value` is null until the characteristic has been read or has notified.
        if (characteristic.value) take(characteristic.value as Value);
      };
      // Listening starts before the notifications do, so that the first value isn't missed.
      characteristic.addEventListener('characteristicvaluechanged', tell);
      line.onClose(() => characteristic.removeEventListener('characteristicvaluechanged', tell));
      await characteristic.startNotifications();
    },
  };
}

/**
 * The plugin addresses everything by device id, service and characteristic, so there are no
 * objects to look up or keep as in the browser. Only the id is known here, hence the standard
 * name.
 */
export async function connectInShell(
  client: BluetoothClient,
  deviceId: string,
  service: string,
  line: Line,
): Promise<BluetoothService> {
  await client.initialize({ androidNeverForLocation: true });
  line.onClose(() => client.disconnect(deviceId));
  // The callback is how a later loss of the connection reaches the line; the promise only covers
  // connecting.
  await client.connect(deviceId, () => line.fail(new Error(disconnected)));
  return {
    deviceName: standardName,
    read: (name) => client.read(deviceId, service, name),
    write: (name, value) => client.write(deviceId, service, name, value),
    async subscribe(name, take) {
      // Registered before starting, so closing the line also stops notifications whose start is
      // still pending.
      line.onClose(() => client.stopNotifications(deviceId, service, name));
      await client.startNotifications(deviceId, service, name, take);
    },
  };
}
