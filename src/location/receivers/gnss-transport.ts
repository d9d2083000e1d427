/** Links to a receiver: ports whose bytes are text. */
import type { BluetoothClient, UsbSerialPlugin } from '../../core/host-plugins';
import { createNativeBluetoothPort, createWebBluetoothPort } from '../../core/ports/bluetooth-ports';
import { type BytePort, isTakenPort, type PortInfo } from '../../core/ports/byte-port';
import { createUsbSerialPort, createWebSerialPort } from '../../core/ports/serial-ports';

export const usualBaudRate = 9600;

export interface GnssTransport {
  label: string;
  /** Sets who gets the text, in pieces as they arrive. */
  onData(take: (text: string) => void): void;
  /** Sets who hears of a link that failed after it was open. */
  onError(take: (error: unknown) => void): void;
  open(): Promise<PortInfo>;
  /** Never fails. */
  close(): Promise<void>;
}

/** `code` marks errors that end the link. */
export function readText(port: BytePort, encoding: 'utf-8' | 'latin1', code?: string): GnssTransport {
  const decoder = new TextDecoder(encoding); // its characters may be split between two pieces
  return {
    label: port.label,
    onData: (take) =>
      port.onData((bytes) => {
        const text = decoder.decode(bytes, { stream: true });
        if (text) take(text);
      }),
    onError: (take) =>
      port.onError((error) => take(code && !isTakenPort(error) ? Object.assign(error as Error, { code }) : error)),
    open: port.open,
    close: port.close,
  };
}

const lostLink = 'EXTERNAL_GNSS_TRANSPORT';

/** With `isPolite`, a port that something else uses is left to it. */
type CableOptions = { baudRate?: number; isPolite?: boolean };

export const createWebSerialTransport = ({
  baudRate = usualBaudRate,
  ...options
}: CableOptions & { port?: SerialPort }): GnssTransport =>
  readText(createWebSerialPort({ ...options, baudRate }), 'utf-8');

export const createUsbSerialTransport = ({
  baudRate,
  ...options
}: CableOptions & { plugin?: UsbSerialPlugin; deviceId?: number; portIndex?: number }): GnssTransport =>
  readText(createUsbSerialPort({ ...options, baudRate: Number(baudRate) || usualBaudRate }), 'latin1', lostLink);

export const createWebBluetoothTransport = (options: { device?: BluetoothDevice }): GnssTransport =>
  readText(createWebBluetoothPort(options), 'utf-8', lostLink);

export const createNativeBleTransport = (options: { client?: BluetoothClient; deviceId?: string }): GnssTransport =>
  readText(createNativeBluetoothPort(options), 'utf-8', lostLink);
