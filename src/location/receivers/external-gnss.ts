/** The app's external receiver, whatever it hangs on. The developer console has the same as `quarlExternalGNSS`. */
import { attempt } from '../../core/error-log';
import { host } from '../../core/host';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { serialProfiles } from '../../core/ports/bluetooth-ports';
import { freePort, type PortInfo } from '../../core/ports/byte-port';
import { showToast } from '../../ui/toasts';
import { setExternalSource } from '../position/external-source';
import { restartLocationWatch } from '../position/position-watch';
import { type BaudDetection, type BaudProgress, detectBaudRate, probeBaudRate } from './baud-detection';
import { createExternalGnssManager } from './gnss-manager';
import {
  createNativeBleTransport,
  createUsbSerialTransport,
  createWebBluetoothTransport,
  createWebSerialTransport,
  type GnssTransport,
  usualBaudRate,
} from './gnss-transport';

type ConnectOptions = {
  baudRate?: number;
  port?: SerialPort;
  device?: BluetoothDevice;
  /** Of a Bluetooth device that the Android shell has found. */
  deviceId?: string;
  requireChecksum?: boolean;
};

const state = moduleState(() => ({ search: null as Promise<BaudDetection> | null }));

const manager = createExternalGnssManager(chooseTransport, noticeTaken);
setExternalSource(manager);

function chooseTransport({ baudRate, port, device, deviceId }: ConnectOptions): GnssTransport {
  if (deviceId) return createNativeBleTransport({ client: host().bluetooth, deviceId });
  if (device) return createWebBluetoothTransport({ device });
  if (port) return createWebSerialTransport({ port, baudRate });
  return createUsbSerialTransport({ plugin: host().usbSerial, baudRate });
}

/** A page may use only the services that it named when the user chose the device. */
const nmeaServices = serialProfiles.map(({ service }) => service);

/** A drone or a radio uses the port now. */
function noticeTaken(): void {
  const text = translateText('The GPS receiver is off: another device uses its port now.');
  showToast(text, { type: 'warn', duration: 6000 });
  void followSource();
}

const webSerial = (): Serial | undefined => globalThis.navigator?.serial;

/** Undefined where the shell's plugin finds the port by itself. */
const askForPort = async (): Promise<SerialPort | undefined> =>
  host().usbSerial ? undefined : webSerial()?.requestPort();

/** Positions come from the receiver from now on, or no longer. */
const followSource = (): Promise<void> => attempt('gnss-source', restartLocationWatch);

async function connectWith(options: ConnectOptions): Promise<PortInfo> {
  const info = await manager.connect(options);
  await followSource();
  return info;
}

async function disconnect(): Promise<void> {
  await manager.disconnect();
  await followSource();
}

async function connectBluetooth(options: ConnectOptions = {}): Promise<PortInfo> {
  const { bluetooth } = host();
  if (bluetooth) {
    await bluetooth.initialize({ androidNeverForLocation: true });
    const { deviceId } = await bluetooth.requestDevice({ optionalServices: nmeaServices });
    return connectWith({ ...options, deviceId });
  }
  if (!navigator.bluetooth) {
    throw new Error(
      markForTranslation(
        'Bluetooth is unavailable here. Desktop Chrome/Edge and Chrome on Android support Web Bluetooth; the Android app uses the native plugin. Classic Bluetooth (SPP) receivers are not supported at all — use USB.',
      ),
    );
  }
  const device = await navigator.bluetooth.requestDevice({ acceptAllDevices: true, optionalServices: nmeaServices });
  return connectWith({ ...options, device });
}

async function findBaudRate(
  port?: SerialPort,
  rates?: number[],
  onProgress?: (progress: BaudProgress) => void,
): Promise<BaudDetection> {
  if (manager.isActive()) await disconnect();
  const chosenPort = port ?? (await askForPort());
  // Only a search that the user has asked for takes the port from others; each gives way to whoever wants it then.
  if (!port) await freePort(chosenPort ?? host().usbSerial);
  let failure: unknown;
  const probe = (baudRate: number) =>
    probeBaudRate(
      chosenPort
        ? createWebSerialTransport({ port: chosenPort, baudRate, isPolite: true })
        : createUsbSerialTransport({ plugin: host().usbSerial, baudRate, isPolite: true }),
    ).catch((error) => {
      failure = error;
      throw error;
    });
  const detection = await detectBaudRate(probe, rates, onProgress);
  if (failure && detection.tried.every(({ error }) => error !== undefined)) throw failure; // a port that won't open isn't silent
  if (detection.rate) await connectWith({ baudRate: detection.rate, port: chosenPort });
  return detection;
}

export const quarlExternalGNSS = {
  async connect(options: ConnectOptions = {}): Promise<PortInfo> {
    const port = options.port ?? (await askForPort());
    return connectWith({ baudRate: usualBaudRate, ...options, port });
  },
  disconnect,
  connectBluetooth,

  /** Finds the receiver's speed and connects it. There is one search at a time. */
  autoDetectBaud(...search: Parameters<typeof findBaudRate>): Promise<BaudDetection> {
    state.search ??= findBaudRate(...search).finally(() => {
      state.search = null;
    });
    return state.search;
  },
  isSearching: (): boolean => state.search !== null,

  status: manager.status,
  isActive: manager.isActive,
  /** Whether a receiver on a cable can be used here. */
  supported: (): boolean => Boolean(host().usbSerial ?? webSerial()),
  /** The ports that the user has allowed before. */
  async grantedPorts(): Promise<SerialPort[]> {
    try {
      return (await webSerial()?.getPorts()) ?? [];
    } catch {
      return []; // The page may be forbidden to use them.
    }
  },
};
