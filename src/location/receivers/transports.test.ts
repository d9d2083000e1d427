import { expect, test, vi } from 'vitest';
import type { BluetoothClient, UsbSerialPlugin } from '../../core/host-plugins';
import { createSerialPort } from '../../testing/serial-port';
import {
  createNativeBleTransport,
  createUsbSerialTransport,
  createWebBluetoothTransport,
  createWebSerialTransport,
  type GnssTransport,
} from './gnss-transport';

function listen(transport: GnssTransport) {
  const heard = { text: '', errors: [] as unknown[] };
  transport.onData((text) => {
    heard.text += text;
  });
  transport.onError((error) => heard.errors.push(error));
  return heard;
}

const [uart, hm10] = ['6e400001-b5a3-f393-e0a9-e50e24dcca9e', '0000ffe0-0000-1000-8000-00805f9b34fb'];

/** The bytes in the middle of a larger buffer, as Bluetooth delivers them. */
function windowOn(...bytes: number[]): DataView<ArrayBuffer> {
  const buffer = new Uint8Array([88, 88, ...bytes, 88]).buffer;
  return new DataView(buffer, 2, bytes.length);
}

test('a serial port is read on after a fault on the line, and given up when it is lost', async () => {
  const { port, send, overrun, unplug } = createSerialPort();
  const transport = createWebSerialTransport({ port });
  const heard = listen(transport);
  expect(await transport.open()).toEqual({ label: 'Web Serial', baudRate: 9600, usbVendorId: 5446, usbProductId: 424 });
  send('before ');
  await vi.waitFor(() => expect(heard.text).toBe('before '));
  overrun();
  await vi.waitFor(() => expect(port.readable?.locked).toBe(true));
  send('after');
  await vi.waitFor(() => expect(heard).toEqual({ text: 'before after', errors: [] }));
  unplug();
  await vi.waitFor(() => expect(heard.errors).toMatchObject([{ message: 'The device has been lost.' }]));
});

test('a closed serial port can be opened again', async () => {
  const { port } = createSerialPort();
  for (const baudRate of [4800, 9600]) {
    const transport = createWebSerialTransport({ port, baudRate });
    await transport.open();
    await transport.close();
    expect(port.readable).toBeNull();
  }
});

/** A device that sends text under the services it has. */
function createBluetoothDevice(...services: string[]) {
  const characteristic = Object.assign(new EventTarget(), {
    value: undefined as DataView | undefined,
    startNotifications: vi.fn(async () => {}),
    stopNotifications: vi.fn(async () => {}),
  });
  const device = Object.assign(new EventTarget(), {
    name: 'Rover',
    gatt: {
      connect: async () => ({
        async getPrimaryService(service: string) {
          if (!services.includes(service)) throw new Error('No Services found');
          return { getCharacteristic: async () => characteristic };
        },
      }),
      disconnect: vi.fn(() => device.dispatchEvent(new Event('gattserverdisconnected'))),
    },
  });
  return {
    device: device as unknown as BluetoothDevice & typeof device,
    send(value: DataView): void {
      characteristic.value = value;
      characteristic.dispatchEvent(new Event('characteristicvaluechanged'));
    },
  };
}

test('a Bluetooth receiver talks under the service that it has, and is missed only when it goes by itself', async () => {
  const { device, send } = createBluetoothDevice(hm10);
  const transport = createWebBluetoothTransport({ device });
  const heard = listen(transport);
  expect(await transport.open()).toEqual({ label: 'Bluetooth LE (HM-10 serial)', service: hm10, name: 'Rover' });
  send(windowOn(0x36, 0xc2)); // a degree sign is split between two values
  send(windowOn(0xb0, 0x45));
  expect(heard.text).toBe('6°E');
  device.dispatchEvent(new Event('gattserverdisconnected'));
  expect(heard.errors).toMatchObject([{ message: 'Bluetooth device disconnected', code: 'EXTERNAL_GNSS_TRANSPORT' }]);
  await transport.close();
  expect(device.gatt.disconnect).toHaveBeenCalled();
  expect(heard.errors).toHaveLength(1);
});

test('a Bluetooth device that is no receiver is let go', async () => {
  const { device } = createBluetoothDevice();
  await expect(createWebBluetoothTransport({ device }).open()).rejects.toThrow(
    'No NMEA service on this device. Tried — Nordic UART: No Services found; HM-10 serial: No Services found',
  );
  expect(device.gatt.disconnect).toHaveBeenCalled();
});

test('the Android shell connects Bluetooth receivers the same way', async () => {
  let send = (_value: DataView<ArrayBuffer>): void => {};
  let drop = (): void => {};
  const client = {
    connect: async (_id: string, onDisconnect: () => void) => {
      drop = onDisconnect;
    },
    startNotifications: async (_id: string, service: string, _notify: string, listener: typeof send) => {
      if (service !== uart) throw new Error('none');
      send = listener;
    },
    stopNotifications: vi.fn(async () => {}),
    disconnect: vi.fn(async () => drop()),
  };
  const transport = createNativeBleTransport({ client: client as unknown as BluetoothClient, deviceId: 'AA:BB' });
  const heard = listen(transport);
  expect(await transport.open()).toEqual({ label: 'Bluetooth LE (Nordic UART)', service: uart });
  send(windowOn(0x24));
  await transport.close();
  expect(heard).toEqual({ text: '$', errors: [] });
  expect(client.stopNotifications).toHaveBeenCalledWith('AA:BB', uart, '6e400003-b5a3-f393-e0a9-e50e24dcca9e');
});

function createUsbPlugin() {
  const listeners = new Map<string, (event: { data?: string; message?: string }) => void>();
  const plugin = {
    addListener: async (event: string, listener: () => void) => {
      listeners.set(event, listener);
      return { remove: async () => void listeners.delete(event) };
    },
    open: vi.fn(async () => ({ deviceName: 'u-blox' })),
    close: vi.fn(async () => {}),
  };
  return { plugin: plugin as typeof plugin & UsbSerialPlugin, listeners };
}

test('the USB plugin opens at the usual speed', async () => {
  const { plugin, listeners } = createUsbPlugin();
  const transport = createUsbSerialTransport({ plugin, baudRate: 0 });
  const heard = listen(transport);
  expect(await transport.open()).toEqual({ label: 'USB serial', baudRate: 9600, deviceName: 'u-blox' });
  listeners.get('data')?.({ data: btoa('$GP') });
  listeners.get('error')?.({});
  expect(heard).toMatchObject({ text: '$GP', errors: [{ message: 'USB serial error' }] });
  await transport.close();
  expect([plugin.close.mock.calls.length, listeners.size]).toEqual([1, 0]);
});

test('a USB port that does not open leaves nothing behind', async () => {
  const { plugin, listeners } = createUsbPlugin();
  plugin.open.mockRejectedValue(new Error('no permission'));
  await expect(createUsbSerialTransport({ plugin }).open()).rejects.toThrow('no permission');
  expect(listeners.size).toBe(0);
});
