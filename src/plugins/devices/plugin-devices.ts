/**
 * Radios and other devices for plugins: on a cable, in the network and by Bluetooth, as far as the shell and the browser
 * can reach them. A device serves one part of the app at a time; who opens it takes it from the one before.
 */
import { decodeBase64, encodeBase64Now } from '../../core/base64';
import { errorText } from '../../core/error-text';
import { host } from '../../core/host';
import type { UsbSerialDevice } from '../../core/host-plugins';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { type BytePort, createBytePort, type PortInfo } from '../../core/ports/byte-port';
import { createUsbSerialPort, createWebSerialPort } from '../../core/ports/serial-ports';
import { createShellTcpPort } from '../../core/ports/shell-tcp-port';
import type { DeviceChannel, DeviceEvent, DeviceRequest, PluginDeviceAccess } from '../engine/host-services';
import { type BluetoothService, connectInBrowser, connectInShell, standardName } from './bluetooth-services';

type Tell = (event: DeviceEvent, data: unknown) => void;

const state = moduleState(() => ({
  /** The ports that the user has allowed before, by the id that plugins know. */
  granted: new Map<string, SerialPort>(),
  /** Those that the user has chosen since the page was loaded. */
  chosen: new Map<string, BluetoothDevice>(),
}));

// In the Android shell, the browser's own ways to devices don't work.
const isBrowser = (): boolean => host().kind !== 'android';
/**
 * Asked on each call and not kept, so the answer follows the host that is set at that moment.
 */
const webSerial = (): Serial | undefined => (isBrowser() ? globalThis.navigator?.serial : undefined);
const webBluetooth = (): Bluetooth | undefined => (isBrowser() ? globalThis.navigator?.bluetooth : undefined);
const hasTcp = (): boolean => host().kind === 'desktop' && typeof EventSource !== 'undefined';

/**
 * Pads to the usual form of USB ids: 0x1a8 becomes `01a8`, and a missing id `0000`.
 */
const fourDigits = (id = 0): string => id.toString(16).padStart(4, '0');
const noBluetooth = markForTranslation('Bluetooth is not available here.');

/**
 * The id becomes text, as plugins hand it back in a request; `openSerial` turns it into a number
 * again. Without a vendor the detail is left empty, since a product number alone says little.
 */
function describeUsb({ deviceId, productName, deviceName, vendorId, productId }: UsbSerialDevice) {
  const id = String(deviceId ?? '');
  const detail = vendorId === undefined ? '' : `${fourDigits(vendorId)}:${fourDigits(productId)}`;
  return { id, name: productName || deviceName || `USB ${id}`, detail };
}

/**
 * Lists the ports of the shell's plugin where there is one, otherwise those of the browser. It
 * asks the user nothing: `getPorts` yields only ports allowed earlier, and `pick` stands for
 * asking on opening.
 */
async function serialPorts(): ReturnType<PluginDeviceAccess['serialPorts']> {
  const { usbSerial } = host();
  if (usbSerial) return ((await usbSerial.listDevices()).devices ?? []).map(describeUsb);
  const serial = webSerial();
  if (!serial) return [];
  const ports = await serial.getPorts();
  // The ids are positions in this listing, so the whole map is replaced. `granted:0` means the
  // first port of the latest listing, not one port for good.
  state.granted = new Map(ports.map((port, index) => [`granted:${index}`, port]));
  const known = [...state.granted].map(([id, port], index) => {
    const { usbVendorId, usbProductId } = port.getInfo();
    // A port that reports no vendor is numbered from 1 instead.
    const name = usbVendorId ? `USB ${fourDigits(usbVendorId)}:${fourDigits(usbProductId)}` : `USB device ${index + 1}`;
    return { id, name, detail: translateText('allowed before') };
  });
  return [...known, { id: 'pick', name: 'Choose a USB device…', detail: translateText('the browser asks which one') }];
}

/**
 * Lets the user choose one device, in the browser's dialog or the plugin's, so the list has one
 * entry. In the browser it must be called within the user's press, and a cancelled dialog rejects.
 */
async function bleScan({ service }: { service: string }): ReturnType<PluginDeviceAccess['bleScan']> {
  const uuid = service.toLowerCase();
  const browser = webBluetooth();
  if (browser) {
    // The browser refuses a request that has neither filters nor `acceptAllDevices`.
    const device = await browser.requestDevice(uuid ? { filters: [{ services: [uuid] }] } : { acceptAllDevices: true });
    // The browser connects through the device object and not through an id, so the object must be
    // kept for `openBluetooth`.
    state.chosen.set(device.id, device);
    return [{ id: device.id, name: device.name || standardName }];
  }
  const { bluetooth } = host();
  if (!bluetooth) throw new Error(noBluetooth);
  await bluetooth.initialize({ androidNeverForLocation: true });
  const { deviceId, name } = await bluetooth.requestDevice(uuid ? { services: [uuid] } : {});
  return [{ id: deviceId, name: name || standardName }];
}

/** Opens at once, and then tells what happens. Nothing is told after `close`. */
function openPort(choose: () => Promise<BytePort>, nameOf: (info: PortInfo) => string, tell: Tell) {
  let port: BytePort | undefined;
  let isClosed = false;
  // All events pass through here, so that one flag silences everything that arrives after closing.
  const tellOpen: Tell = (event, data) => {
    if (!isClosed) tell(event, data);
  };
  async function open(): Promise<BytePort> {
    port = await choose(); // within the user's press, or the browser refuses to ask
    // The channel may have been closed while the user was still choosing, when `close` had no port
    // to close yet. Throwing here leaves the port unopened; the `error` is silenced, but waiting
    // writes are rejected.
    if (isClosed) throw new Error('closed');
    // The handlers are set before `open`, so nothing that arrives during opening is lost.
    port.onData((bytes) => tellOpen('data', encodeBase64Now(bytes)));
    // Losing a port is told as `close`, whereas a failure to open is told as `error`.
    port.onError((error) => tellOpen('close', errorText(error) || 'The USB device was unplugged.'));
    tellOpen('open', { name: nameOf(await port.open()) });
    return port;
  }
  // An async function runs at once up to its first `await`, so `choose` is called before
  // `openPort` returns. An `await` put before it would lose the user's press.
  const opened = open();
  // Also keeps a failed opening from counting as an unhandled rejection. `opened` itself stays
  // rejected, so later operations fail with the same error.
  opened.catch((error) => tellOpen('error', errorText(error)));
  // The flag is set first, so whatever closing the port sets off is not told.
  const close = (): void => {
    isClosed = true;
    void port?.close();
  };
  return { opened, tell: tellOpen, close };
}

/**
 * The channel for plain byte streams, shared by serial and TCP.
 */
function openBytes(choose: () => Promise<BytePort>, nameOf: (info: PortInfo) => string, tell: Tell): DeviceChannel {
  const { opened, close } = openPort(choose, nameOf, tell);
  // Async, so the plugin gets a rejected promise as from other operations, and not a throw.
  const refuse = (operation: string) => async (): Promise<never> => {
    throw new Error(`${operation} is for Bluetooth devices`);
  };
  return {
    // A write made too early waits for the port to open.
    write: async (data) => (await opened).write(decodeBase64(data)),
    read: refuse('device.read'),
    subscribe: refuse('device.subscribe'),
    close,
  };
}

function openSerial({ id, baud }: DeviceRequest, tell: Tell): DeviceChannel {
  // `||` and not `??`, because a request without a baud rate carries 0.
  const baudRate = baud || 115_200;
  const { usbSerial } = host();
  if (usbSerial) {
    // An empty id becomes undefined; `Number('')` would be 0 and name a device.
    const options = { plugin: usbSerial, baudRate, deviceId: id ? Number(id) : undefined };
    const nameOf = ({ deviceName }: PortInfo): string => (deviceName ? `USB ${deviceName.split('/').at(-1)}` : 'USB');
    return openBytes(async () => createUsbSerialPort(options), nameOf, tell);
  }
  const serial = webSerial();
  if (!serial) throw new Error('This browser cannot open USB devices. Use Chrome, Edge or the desktop app.');
  // Any id that isn't in the latest listing, `pick` included, makes the browser ask. For a known
  // one `requestPort` isn't called.
  const choose = async (): Promise<BytePort> =>
    createWebSerialPort({ port: state.granted.get(id) ?? (await serial.requestPort()), baudRate });
  const nameOf = ({ usbVendorId, usbProductId = 0 }: PortInfo): string =>
    usbVendorId ? `USB ${usbVendorId.toString(16)}:${usbProductId.toString(16)}` : 'USB';
  return openBytes(choose, nameOf, tell);
}

function openTcp({ host: name, port }: DeviceRequest, tell: Tell): DeviceChannel {
  const noShell = 'Network radios need the desktop app.';
  if (!hasTcp()) throw new Error(noShell);
  const place = `${name.trim()}:${port}`;
  const texts = { noShell, closed: `${place} closed the connection.`, lost: `${place} is not connected.` };
  return openBytes(
    async () => createShellTcpPort(name.trim(), port, texts),
    () => place,
    tell,
  );
}

/**
 * Works on a device object in the browser and on an id alone in the shell. The two checks leave at
 * least one of `device` and `bluetooth` set, on which the connecting step relies.
 */
function openBluetooth({ id, service }: DeviceRequest, tell: Tell): DeviceChannel {
  const uuid = service.toLowerCase();
  const device = state.chosen.get(id);
  const { bluetooth } = host();
  if (webBluetooth() && !device) throw new Error('Look for the Bluetooth device first.');
  if (!device && !bluetooth) throw new Error(noBluetooth);
  // Set while the port opens, so it may be read only after `opened` has resolved, which `use` sees
  // to.
  let connected: BluetoothService | undefined;
  // A byte port is used for opening, closing and failing only; the data go by characteristic
  // through `connected`.
  const port = createBytePort({ label: standardName, hardware: device ?? id }, async (line) => {
    if (device) connected = await connectInBrowser(device, uuid, line);
    else if (bluetooth) connected = await connectInShell(bluetooth, id, uuid, line);
    return { label: connected?.deviceName ?? standardName };
  });
  const channel = openPort(
    async () => port,
    ({ label }) => label,
    tell,
  );
  // If the opening failed, `await` throws its error here, so the cast is never reached without a
  // service.
  async function use(): Promise<BluetoothService> {
    await channel.opened;
    return connected as BluetoothService;
  }
  // A view may cover only part of its buffer, so offset and length go along. A view of 3 bytes at
  // offset 2 in a buffer of 20 yields those 3 bytes.
  const encode = ({ buffer, byteOffset, byteLength }: DataView<ArrayBuffer>): string =>
    encodeBase64Now(new Uint8Array(buffer, byteOffset, byteLength));
  return {
    // `void` drops what the service's write resolves to, which differs between browser and shell.
    write: async (data, name = '') =>
      void (await (await use()).write(name.toLowerCase(), new DataView(decodeBase64(data).buffer))),
    read: async (name) => encode(await (await use()).read(name.toLowerCase())),
    async subscribe(name) {
      const characteristic = name.toLowerCase();
      // Goes through `channel.tell`, so values that arrive after closing are dropped.
      await (await use()).subscribe(characteristic, (value) =>
        channel.tell('data', { characteristic, data: encode(value) }),
      );
    },
    close: channel.close,
  };
}

/**
 * A map finds only the keys put into it, whereas a plain object would also answer to inherited
 * names such as `constructor`.
 */
const ways = new Map([
  ['serial', openSerial],
  ['tcp', openTcp],
  ['ble', openBluetooth],
]);

export const pluginDevices: PluginDeviceAccess = {
  kinds() {
    // Tests only whether a way exists, without asking the user or reaching a device. The host's
    // own plugin counts before the browser's.
    const usable = [
      ['serial', host().usbSerial ?? webSerial()],
      ['tcp', hasTcp()],
      ['ble', host().bluetooth ?? webBluetooth()],
    ] as const;
    return usable.flatMap(([kind, isUsable]) => (isUsable ? [kind] : []));
  },
  serialPorts,
  bleScan,
  // An unknown kind or a missing way throws at once. What goes wrong later, while connecting, is
  // told through `onEvent`.
  open(request, onEvent) {
    const open = ways.get(request.kind);
    if (!open) throw new Error(`device.open: unknown kind "${request.kind}" (serial, tcp or ble)`);
    return open(request, onEvent);
  },
};
