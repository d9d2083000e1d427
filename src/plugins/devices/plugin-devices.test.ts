import { beforeEach, expect, test, vi } from 'vitest';
import { setHost } from '../../core/host';
import type { BluetoothClient, UsbSerialPlugin } from '../../core/host-plugins';
import { eventually } from '../../testing/eventually';
import { createSerialPort } from '../../testing/serial-port';
import type { DeviceRequest } from '../engine/host-services';
import { pluginDevices } from './plugin-devices';

/**
 * A request with nothing filled in; each test overrides only the fields that its kind of device
 * reads.
 */
const request: DeviceRequest = { kind: 'serial', id: '', baud: 0, host: '', port: 0, service: '' };

/**
 * Collects each event as `[event, data]`, so that a test can check the order and also that nothing
 * more was told.
 */
function open(fields: Partial<DeviceRequest>) {
  const events: unknown[][] = [];
  const channel = pluginDevices.open({ ...request, ...fields }, (...event) => void events.push(event));
  return { channel, events };
}

// A navigator without `serial` or `bluetooth`, so a test has just the browser ways that it stubs
// itself.
beforeEach(() => void vi.stubGlobal('navigator', {}));

test('a port of the browser is one that was allowed before, or that the user chooses', async () => {
  const [known, other] = [createSerialPort(), createSerialPort()];
  const requestPort = vi.fn(async () => other.port);
  vi.stubGlobal('navigator', { serial: { getPorts: async () => [known.port], requestPort } });
  expect(pluginDevices.kinds()).toEqual(['serial']);
  // Listing must come before opening `granted:0`: it fills the map in which that id is looked up.
  expect(await pluginDevices.serialPorts()).toMatchObject([
    { id: 'granted:0', name: 'USB 1546:01a8', detail: 'allowed before' },
    { id: 'pick', name: 'Choose a USB device…' },
  ]);
  const first = open({ id: 'granted:0' });
  // The list pads each half to four digits and the name on opening doesn't, hence `01a8` there and
  // `1a8` here.
  await eventually(() => expect(first.events).toEqual([['open', { name: 'USB 1546:1a8' }]]));
  // A baud of 0 falls back to 115200, and a port that was allowed before is opened without asking
  // the user.
  expect([known.port.open.mock.calls[0][0].baudRate, requestPort.mock.calls.length]).toEqual([115_200, 0]);
  // `AQID` is Base64 for the bytes 1, 2, 3, in both directions.
  await first.channel.write('AQID');
  expect(known.written).toEqual([1, 2, 3]);
  known.send(new Uint8Array([1, 2, 3]));
  await eventually(() => expect(first.events.at(-1)).toEqual(['data', 'AQID']));
  await expect(first.channel.read('x')).rejects.toThrow('device.read is for Bluetooth devices');

  const second = open({ id: 'pick' });
  expect(requestPort).toHaveBeenCalledOnce(); // at once, within the user's press
  await eventually(() => expect(second.events).toHaveLength(1));
  second.channel.close();
  first.channel.close();
  // `close` returns before the ports have closed, so the test has to wait for it.
  await eventually(() => expect([known.port.readable, other.port.readable]).toEqual([null, null]));
  // The first told `open` and `data`, the second `open`: a channel that its owner closes tells no
  // `close`.
  expect([first.events.length, second.events.length]).toEqual([2, 1]);
});

test('in the Android shell, who opens the one port takes it from the one before', async () => {
  const usbSerial = {
    listDevices: async () => ({ devices: [{ deviceId: 7, vendorId: 1, productId: 2 }] }),
    addListener: async () => ({ remove: async () => {} }),
    open: vi.fn(async () => ({ deviceName: '/dev/bus/usb/002' })),
    write: vi.fn(async () => {}),
    close: vi.fn(async () => {}),
  } as unknown as UsbSerialPlugin;
  setHost({ kind: 'android', usbSerial });
  // The device has no names, so its id serves as one, and the numbers 1 and 2 are padded to four
  // hex digits.
  expect(await pluginDevices.serialPorts()).toEqual([{ id: '7', name: 'USB 7', detail: '0001:0002' }]);
  const first = open({ id: '7', baud: 9600 });
  // Only the last part of the device path goes into the name. The id arrives as text and is passed
  // on as a number.
  await eventually(() => expect(first.events).toEqual([['open', { name: 'USB 002' }]]));
  expect(usbSerial.open).toHaveBeenCalledWith({ baudRate: 9600, deviceId: 7 });
  // Same device id as the first channel, which is still open; the first must hear that it has lost
  // the device.
  const second = open({ id: '7' });
  await eventually(() => expect(second.events).toHaveLength(1));
  expect(first.events.at(-1)).toEqual(['close', 'Another part of the app uses this device now.']);
});

test('a Bluetooth device is read, written and listened to by its characteristics', async () => {
  // Replaced by the callbacks that `connect` and `startNotifications` receive, so the test can act
  // as the device.
  let notify = (_value: DataView<ArrayBuffer>): void => {};
  let disconnect = (): void => {};
  const value = new DataView(new Uint8Array([1, 2, 3]).buffer);
  const bluetooth = {
    initialize: vi.fn(async () => {}),
    requestDevice: vi.fn(async () => ({ deviceId: 'd' })),
    connect: async (_id, onDisconnect) => {
      disconnect = onDisconnect;
    },
    startNotifications: async (_id, _service, _characteristic, listener) => {
      notify = listener;
    },
    stopNotifications: vi.fn(async () => {}),
    read: vi.fn(async () => value),
    write: vi.fn(async () => {}),
    disconnect: vi.fn(async () => {}),
  } satisfies BluetoothClient;
  setHost({ kind: 'android', bluetooth });
  expect(pluginDevices.kinds()).toEqual(['ble']);
  // The stub returns no name, so the standard one is shown.
  expect(await pluginDevices.bleScan({ service: 'AB' })).toEqual([{ id: 'd', name: 'Bluetooth device' }]);
  expect(bluetooth.requestDevice).toHaveBeenCalledWith({ services: ['ab'] });
  // Upper case goes in, and the stubs must see `ab` and `cd`, as UUIDs are passed on in lower
  // case.
  const { channel, events } = open({ kind: 'ble', id: 'd', service: 'AB' });
  // Waits for the connection inside, so `open` is told before any data.
  await channel.subscribe('CD');
  expect(await channel.read('CD')).toBe('AQID');
  await channel.write('AQID', 'CD');
  expect(bluetooth.write).toHaveBeenCalledWith('d', 'ab', 'cd', value);
  notify(value);
  disconnect();
  expect(events).toEqual([
    ['open', { name: 'Bluetooth device' }],
    ['data', { characteristic: 'cd', data: 'AQID' }],
    ['close', 'The Bluetooth device disconnected.'],
  ]);
  channel.close();
  await eventually(() => expect(bluetooth.disconnect).toHaveBeenCalledWith('d'));
  // A disconnect after closing must add no fourth event.
  disconnect();
  expect(events).toHaveLength(3);
});

test('the desktop shell reaches devices in the network, and says when one doesn’t answer', async () => {
  // `hasTcp` asks only whether `EventSource` exists, so an empty class is enough for `tcp` to be
  // offered.
  vi.stubGlobal('EventSource', class {});
  vi.stubGlobal('fetch', async () => Response.json({ ok: false }));
  setHost({ kind: 'desktop' });
  expect(pluginDevices.kinds()).toEqual(['tcp']);
  // The spaces around the host are trimmed before it is used and shown. As opening fails, `error`
  // is the sole event and `open` is never told.
  const { events } = open({ kind: 'tcp', host: ' 10.0.0.5 ', port: 4403 });
  await eventually(() => expect(events).toEqual([['error', 'Could not reach 10.0.0.5:4403.']]));
});

// `constructor` is a property that every plain object inherits, so it shows that kinds are not
// looked up on one.
test.each([
  ['serial', 'This browser cannot open USB devices. Use Chrome, Edge or the desktop app.'],
  ['tcp', 'Network radios need the desktop app.'],
  ['ble', 'Bluetooth is not available here.'],
  ['constructor', 'device.open: unknown kind "constructor" (serial, tcp or ble)'],
])('without a way to it, %s fails at once', async (kind, message) => {
  expect(pluginDevices.kinds()).toEqual([]);
  expect(await pluginDevices.serialPorts()).toEqual([]);
  // The error is thrown by `open` itself and not told as an event.
  expect(() => open({ kind })).toThrow(message);
});
