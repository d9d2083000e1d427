/** Receivers on a cable: through the browser's serial ports, or through the Android shell. */
import { attempt } from '../../core/error-log';
import type { UsbSerialPlugin } from '../../core/host-plugins';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { createTransport, type GnssTransport, type Link, lostLink } from './gnss-transport';

export const usualBaudRate = 9600;

type WebSerialOptions = { port?: SerialPort; baudRate?: number };

export function createWebSerialTransport({ port, baudRate = usualBaudRate }: WebSerialOptions): GnssTransport {
  const label = translateText('Web Serial');
  return createTransport(label, async (link) => {
    if (!port) throw new Error(markForTranslation('No serial port supplied'));
    await port.open({ baudRate });
    link.onClose(() => port.close());
    readPort(port, link);
    return { label, baudRate, ...port.getInfo() };
  });
}

/** A fault on the line, such as an overrun, ends the stream, and the port has a new one. A lost device has none. */
function readPort(port: SerialPort, link: Link): void {
  let reader: ReadableStreamDefaultReader<Uint8Array> | undefined;
  async function readAll(): Promise<void> {
    while (port.readable && !link.isClosed()) {
      reader = port.readable.getReader();
      try {
        for (let { done, value } = await reader.read(); !done; { done, value } = await reader.read()) {
          link.receive(value as Uint8Array<ArrayBuffer>);
        }
        return;
      } catch (error) {
        if (!port.readable) link.fail(error);
      } finally {
        reader.releaseLock();
      }
    }
  }
  const reading = readAll();
  link.onClose(() => reading); // a port closes only when nobody reads it
  link.onClose(() => reader?.cancel());
}

type UsbSerialOptions = {
  plugin?: UsbSerialPlugin;
  baudRate?: number;
  deviceId?: number;
  portIndex?: number;
  /** Makes room: the plugin serves one port at a time. */
  beforeOpen?: () => unknown;
};

export function createUsbSerialTransport(options: UsbSerialOptions): GnssTransport {
  const { plugin, deviceId, portIndex, beforeOpen } = options;
  const label = translateText('USB serial');
  const baudRate = Number(options.baudRate) || usualBaudRate;
  return createTransport(label, async (link) => {
    if (!plugin) throw new Error(markForTranslation('USB serial plugin unavailable'));
    if (beforeOpen) await attempt('gnss-before-open', beforeOpen);
    const data = await plugin.addListener('data', (event) => link.receive(atob(event.data)));
    link.onClose(() => data.remove());
    const errors = await plugin.addListener('error', ({ message }) =>
      link.fail(lostLink(message || 'USB serial error')),
    );
    link.onClose(() => errors.remove());
    const answer = await plugin.open({
      baudRate,
      ...(deviceId !== undefined && { deviceId }),
      ...(portIndex !== undefined && { portIndex }),
    });
    link.onClose(() => plugin.close());
    return { label, baudRate, ...answer };
  });
}
