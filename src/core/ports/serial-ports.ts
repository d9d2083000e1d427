/** Devices on a cable: through the browser's serial ports, or through the Android shell. */
import { decodeBase64, encodeBase64Now } from '../base64';
import type { UsbSerialPlugin } from '../host-plugins';
import { markForTranslation, translateText } from '../i18n/translation';
import { type BytePort, createBytePort, type Line } from './byte-port';

type WebSerialOptions = { port?: SerialPort; baudRate: number; bufferSize?: number; isPolite?: boolean };

export function createWebSerialPort({ port, baudRate, bufferSize, isPolite }: WebSerialOptions): BytePort {
  const label = translateText('Web Serial');
  return createBytePort({ label, hardware: port, isPolite }, async (line) => {
    if (!port) throw new Error(markForTranslation('No serial port supplied'));
    await port.open({ baudRate, ...(bufferSize && { bufferSize }) });
    line.onClose(() => port.close());
    readPort(port, line);
    writePort(port, line);
    return { label, baudRate, ...port.getInfo() };
  });
}

/** A fault on the line, such as an overrun, ends the stream, and the port has a new one. A lost device has none. */
function readPort(port: SerialPort, line: Line): void {
  let reader: ReadableStreamDefaultReader<Uint8Array> | undefined;
  async function readAll(): Promise<void> {
    while (port.readable && !line.isClosed()) {
      reader = port.readable.getReader();
      try {
        for (let { done, value } = await reader.read(); !done; { done, value } = await reader.read()) {
          line.receive(value as Uint8Array<ArrayBuffer>);
        }
        return;
      } catch (error) {
        if (!port.readable) line.fail(error);
      } finally {
        reader.releaseLock();
      }
    }
  }
  const reading = readAll();
  line.onClose(() => reading); // a port closes only when nobody reads it
  line.onClose(() => reader?.cancel());
}

/** A port closes only when nobody writes to it. */
function writePort(port: SerialPort, line: Line): void {
  let writer: WritableStreamDefaultWriter<Uint8Array> | undefined;
  line.onWrite(async (bytes) => {
    writer = port.writable?.getWriter();
    if (!writer) throw new Error('The device has been lost.');
    try {
      await writer.write(bytes);
    } finally {
      writer.releaseLock();
      writer = undefined;
    }
  });
  line.onClose(() => writer?.abort());
}

type UsbSerialOptions = {
  plugin?: UsbSerialPlugin;
  baudRate: number;
  deviceId?: number;
  portIndex?: number;
  isPolite?: boolean;
};

export function createUsbSerialPort(options: UsbSerialOptions): BytePort {
  const { plugin, baudRate, deviceId, portIndex, isPolite } = options;
  const label = translateText('USB serial');
  return createBytePort({ label, hardware: plugin, isPolite }, async (line) => {
    if (!plugin) throw new Error(markForTranslation('USB serial plugin unavailable'));
    const data = await plugin.addListener('data', (event) => line.receive(decodeBase64(event.data)));
    line.onClose(() => data.remove());
    const errors = await plugin.addListener('error', ({ message }) =>
      line.fail(new Error(message || 'USB serial error')),
    );
    line.onClose(() => errors.remove());
    const answer = await plugin.open({
      baudRate,
      ...(deviceId !== undefined && { deviceId }),
      ...(portIndex !== undefined && { portIndex }),
    });
    line.onClose(() => plugin.close());
    line.onWrite((bytes) => plugin.write({ data: encodeBase64Now(bytes) }));
    return { label, baudRate, ...answer };
  });
}
