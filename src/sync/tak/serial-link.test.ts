import { expect, test, vi } from 'vitest';
import { setHost } from '../../core/host';
import type { UsbSerialPlugin } from '../../core/host-plugins';
import frames from '../../testing/tak-frames.json';
import { getAtakSerialInfo } from '../links/link-hooks';
import { listTakContacts } from './contacts';
import { connectAtakSerial, disconnectAtakBridge } from './serial-link';

/** Two adapters, one with two ports: a detector talks on the second one. */
function makePlugin(speaks = { deviceId: 2, portIndex: 1, baudRate: 115_200 }) {
  let hear = (_event: { data: string }): void => {};
  const opened: unknown[] = [];
  const plugin: UsbSerialPlugin = {
    addListener: (async (event, listener) => {
      if (event === 'data') hear = listener as typeof hear;
      return { remove: async () => {} };
    }) as UsbSerialPlugin['addListener'],
    listDevices: async () => ({ devices: [{ deviceId: 1 }, { deviceId: 2, portCount: 2 }] }),
    open: async (port) => {
      opened.push(port);
      const isRight = Object.entries(speaks).every(([key, value]) => port[key as keyof typeof port] === value);
      hear({ data: btoa(isRight ? `noise<event${frames.person.xml.slice(6)}` : '\u00ff~<event') });
      return { deviceName: '/dev/bus/usb/002' };
    },
    write: async () => {},
    close: async () => {},
  };
  return { plugin, opened };
}

test('a detector on a cable is found among adapters, ports and speeds', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { plugin, opened } = makePlugin();
  setHost({ kind: 'android', usbSerial: plugin });
  const connecting = connectAtakSerial('auto');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await connecting).toMatchObject({ baudRate: 115_200, mode: 'auto', deviceName: '/dev/bus/usb/002' });
  expect(opened).toHaveLength(12);
  expect(listTakContacts()).toMatchObject([{ callsign: 'Tom' }]);
  disconnectAtakBridge();
  expect([getAtakSerialInfo(), listTakContacts()]).toEqual([null, []]);
});

test('a search that finds nothing says so, and can be ended', async () => {
  vi.useFakeTimers();
  setHost({ kind: 'android', usbSerial: makePlugin({ deviceId: 9, portIndex: 0, baudRate: 1 }).plugin });
  const failing = connectAtakSerial('auto').catch((error) => error);
  await vi.advanceTimersByTimeAsync(60_000);
  expect((await failing).message).toBe(
    'No ATAK/soRD CoT XML detected on 2 USB serial adapters (timeout at 921600 baud)',
  );
  const ended = connectAtakSerial('auto').catch((error) => error);
  await vi.advanceTimersByTimeAsync(1000);
  disconnectAtakBridge();
  expect((await ended).constructor.name).toBe('OvertakenError');
});

test('elsewhere the cable is not offered', async () => {
  await expect(connectAtakSerial()).rejects.toThrow('in the Android app only');
});
