/** The ways to a mesh radio: by cable, Bluetooth, and Wi-Fi, where the desktop shell keeps the connection. */
import type { BluetoothClient, UsbSerialPlugin } from '../../core/host-plugins';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { type BytePort, createBytePort } from '../../core/ports/byte-port';
import { createUsbSerialPort, createWebSerialPort } from '../../core/ports/serial-ports';
import { createShellTcpPort } from '../../core/ports/shell-tcp-port';

/**
 * The session goes by `mode`: it frames what it writes and joins what it reads for `stream`, and
 * takes each transfer as a whole message for `message`.
 */
export type RadioLink = {
  /** `stream`: messages are framed. `message`: each transfer is one. */
  mode: 'stream' | 'message';
  /** Until the port has one. */
  label: string;
  /** Asks the user for the device where the browser or the phone wants it. */
  choosePort(): Promise<BytePort>;
};

const baudRate = 115_200;

/** So that the user can tell several devices apart. */
function renameOpened(port: BytePort, nameOf: (info: Awaited<ReturnType<BytePort['open']>>) => string): BytePort {
  // The copy takes over the port's own properties and replaces `open`. Methods that a port had
  // from a class's prototype would be lost here.
  return { ...port, open: async () => port.open().then((info) => ({ ...info, label: nameOf(info) })) };
}

export function createWebSerialRadioLink(port?: SerialPort): RadioLink {
  const label = translateText('USB');
  return {
    mode: 'stream',
    label,
    async choosePort() {
      if (!navigator.serial) {
        throw new Error(
          markForTranslation('This browser cannot open USB devices. Use Chrome, Edge or the desktop app.'),
        );
      }
      // A port that was handed in skips the browser's dialog. If the user cancels that dialog, the
      // promise rejects, and the session's opening fails with it.
      const chosen = port ?? (await navigator.serial.requestPort());
      // Vendor 4292 and product 60000 give "USB 10c4:ea60". Without a vendor number the plain
      // label stays.
      return renameOpened(createWebSerialPort({ port: chosen, baudRate }), ({ usbVendorId, usbProductId = 0 }) =>
        usbVendorId ? `${label} ${usbVendorId.toString(16)}:${usbProductId.toString(16)}` : label,
      );
    },
  };
}

export function createNativeUsbRadioLink(plugin?: UsbSerialPlugin, deviceId?: number): RadioLink {
  const label = translateText('USB');
  return {
    mode: 'stream',
    label,
    async choosePort() {
      if (!plugin) throw new Error(markForTranslation('USB is not available on this device.'));
      // The last part of the path is enough: "/dev/bus/usb/001/002" gives "USB 002".
      return renameOpened(createUsbSerialPort({ plugin, baudRate, deviceId }), ({ deviceName }) =>
        deviceName ? `${label} ${deviceName.split('/').at(-1)}` : label,
      );
    },
  };
}

/** Of the radio's firmware. */
const service = '6ba1b218-15a8-461f-9fa8-5dcae273eafd';
const toRadio = 'f75c76d2-129e-4dad-a1dd-7866124401e7';
const fromRadio = '2c55e69e-4993-11ed-b878-0242ac120002';
/** Tells that there is something to read. */
const fromNum = 'ed9da18c-a800-4f66-a670-aa7547e34453';

/**
 * Limits one round, so that a radio that never gives an empty answer can't hold it for ever.
 */
const mostReads = 500;

/** Reads all that waits in the radio. What is reported while it reads leads to one more round. */
function createDrain(read: () => Promise<DataView<ArrayBuffer>>, take: (bytes: DataView<ArrayBuffer>) => void) {
  let isReading = false;
  let hasMore = false;
  return async (): Promise<void> => {
    // Set before the check below: a call that comes during a read leaves its mark for the running
    // loop and returns at once.
    hasMore = true;
    if (isReading) return;
    isReading = true;
    try {
      while (hasMore) {
        // Cleared before the reads, not after them, or a notice that came meanwhile would be lost.
        hasMore = false;
        for (let reads = 0; reads < mostReads; reads++) {
          const bytes = await read();
          if (bytes.byteLength === 0) break;
          take(bytes);
        }
      }
    } finally {
      // Also after a failed read, or no later call could read again.
      isReading = false;
    }
  };
}

export function createBleRadioLink(client?: BluetoothClient, deviceId?: string): RadioLink {
  const label = translateText('Bluetooth');
  return {
    mode: 'message',
    label,
    async choosePort() {
      if (!client) throw new Error(markForTranslation('Bluetooth is not available here.'));
      await client.initialize({ androidNeverForLocation: true });
      // A known device skips the dialog, but brings no name, so the port then keeps the general
      // label.
      const device = deviceId ? { deviceId } : await client.requestDevice({ services: [service] });
      return createBlePort(client, { label, ...device });
    },
  };
}

function createBlePort(client: BluetoothClient, device: { label: string; deviceId: string; name?: string }): BytePort {
  const { label, deviceId, name } = device;
  return createBytePort({ label, hardware: deviceId }, async (line) => {
    const none = new DataView(new ArrayBuffer(0));
    // Once the line is closed, an empty answer ends the round without touching the device.
    const readAll = createDrain(
      async () => (line.isClosed() ? none : client.read(deviceId, service, fromRadio)),
      line.receive,
    );
    // Failures go to the line here, so the callers below can leave the promise alone.
    const drain = (): Promise<void> => readAll().catch(line.fail);
    line.onClose(() => client.disconnect(deviceId));
    await client.connect(deviceId, () => line.fail(new Error(markForTranslation('The Bluetooth radio disconnected.'))));
    await client.startNotifications(deviceId, service, fromNum, () => void drain());
    // Registered after the subscription stands, so closing doesn't stop one that was not made.
    line.onClose(() => client.stopNotifications(deviceId, service, fromNum));
    // The whole underlying buffer is sent. Bytes that are a part of a larger buffer would take the
    // rest of it along, so they have to fill their own.
    line.onWrite(async ({ buffer }) => {
      await client.write(deviceId, service, toRadio, new DataView(buffer));
      // Looks for an answer without waiting for a notice. Opening reads nothing by itself, so the
      // first write can start the first round.
      void drain();
    });
    return { label: name || label };
  });
}

export const createDesktopWifiRadioLink = (host: string, port = 4403): RadioLink => ({
  mode: 'stream',
  label: `${host}:${port}`,
  // The address is known already, so the user isn't asked for a device.
  choosePort: async () =>
    createShellTcpPort(host, port, {
      noShell: markForTranslation('Wi-Fi radios need the desktop app.'),
      closed: translateText('The radio at {host} closed the connection.', { host }),
      lost: translateText('The radio at {host} is not connected.', { host }),
    }),
});
