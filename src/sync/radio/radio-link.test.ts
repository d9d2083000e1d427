/*
 * Runs the radio links against fakes in place of the Bluetooth client, the desktop shell and the
 * browser. The first two tests choose a port, set listeners, open, write and close, in that order.
 * The Bluetooth fake and the data listener share a queue of waiting messages, and the listener
 * adds to it midway. The Wi-Fi test collects the requests in one list and compares it whole at the
 * end, so their order counts too. The last test shows that a link can be made without the ability,
 * and refuses when a port is chosen.
 */
import { expect, test, vi } from 'vitest';
import type { BluetoothClient } from '../../core/host-plugins';
import { createBleRadioLink, createDesktopWifiRadioLink, createWebSerialRadioLink } from './radio-link';

const view = (...bytes: number[]) => new DataView(new Uint8Array(bytes).buffer);

test('by Bluetooth all that waits is read, one after the other, also what comes meanwhile', async () => {
  const waiting = [view(1), view(2)];
  let notify = (_value: DataView<ArrayBuffer>): void => {};
  let reading = 0;
  const client = {
    initialize: vi.fn(),
    requestDevice: vi.fn(async () => ({ deviceId: 'd', name: 'Base_1234' })),
    connect: vi.fn(),
    startNotifications: async (_device, _service, _id, listener) => {
      notify = listener;
    },
    stopNotifications: vi.fn(),
    disconnect: vi.fn(),
    write: vi.fn(),
    read: vi.fn(async () => {
      // Two reads at once would make this 2. The pause below gives a second read the chance to
      // start.
      expect(++reading).toBe(1);
      await null;
      reading--;
      return waiting.shift() ?? view();
    }),
  } satisfies BluetoothClient;
  const port = await createBleRadioLink(client).choosePort();
  const heard: number[] = [];
  port.onData((bytes) => {
    heard.push(...bytes);
    if (heard.length !== 2) return;
    waiting.push(view(3));
    for (let times = 0; times < 3; times++) notify(view());
  });
  expect((await port.open()).label).toBe('Base_1234');
  await port.write(new Uint8Array([9]));
  await vi.waitFor(() => expect(heard).toEqual([1, 2, 3]));
  // Reads one to three give 1, 2 and 3, and the fourth is empty. The notices came during the
  // second read, so one more round follows, whose first read is empty: five.
  await vi.waitFor(() => expect(client.read).toHaveBeenCalledTimes(5)); // one round more for all three
  await port.close();
  expect(client.disconnect).toHaveBeenCalledWith('d');
});

test('by Wi-Fi the desktop shell carries the bytes', async () => {
  const requests: unknown[] = [];
  vi.stubGlobal('fetch', async (path: string, { body }: { body: string }) => {
    requests.push([path, JSON.parse(body)]);
    return Response.json({ ok: true, id: 'a/b' });
  });
  const events: Record<string, (event: { data: string }) => void> = {};
  const close = vi.fn();
  vi.stubGlobal(
    'EventSource',
    class {
      close = close;
      constructor(address: string) {
        requests.push(address);
      }
      addEventListener(type: string, listener: (event: { data: string }) => void): void {
        events[type] = listener;
      }
    },
  );
  const port = await createDesktopWifiRadioLink('radio.local').choosePort();
  const [take, fail] = [vi.fn(), vi.fn()];
  port.onData(take);
  port.onError(fail);
  await port.open();
  events.data({ data: 'AQI=' });
  await port.write(new Uint8Array([3]));
  // The shell reports the end first, and closing afterwards must still send its request.
  events.closed({ data: '' });
  await port.close();
  expect(take).toHaveBeenCalledWith(new Uint8Array([1, 2]));
  expect(String(fail.mock.calls[0])).toContain('The radio at radio.local closed the connection.');
  // The slash in the id is escaped in the address, but stays as it is in the JSON bodies.
  expect(requests).toEqual([
    ['/__meshtastic/open', { host: 'radio.local', port: 4403 }],
    '/__meshtastic/events?id=a%2Fb',
    ['/__meshtastic/write', { id: 'a/b', data: 'Aw==' }],
    ['/__meshtastic/close', { id: 'a/b' }],
  ]);
  expect(close).toHaveBeenCalled();
});

test('a browser without the ability says what to use', async () => {
  vi.stubGlobal('navigator', {});
  await expect(createWebSerialRadioLink().choosePort()).rejects.toThrow('Use Chrome, Edge or the desktop app.');
  await expect(createBleRadioLink().choosePort()).rejects.toThrow('Bluetooth is not available here.');
});
