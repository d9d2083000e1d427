/**
 * A device on a serial port, as browsers show it. It sends `text` again and again when it is read at its speed, and keeps
 * in `written` what it is sent.
 */
import { vi } from 'vitest';

export function createSerialPort({ speed = 9600, text = '', noise = 'ÿÿ~' } = {}) {
  let controller: ReadableStreamDefaultController<Uint8Array> | undefined;
  let sending: ReturnType<typeof setInterval> | undefined;
  const openStream = (): ReadableStream<Uint8Array> =>
    new ReadableStream({
      start(opened) {
        controller = opened;
      },
    });
  const send = (data: string | Uint8Array): void =>
    controller?.enqueue(typeof data === 'string' ? new TextEncoder().encode(data) : data);

  const written: number[] = [];
  const port = {
    readable: null as ReadableStream<Uint8Array> | null,
    writable: null as WritableStream<Uint8Array> | null,
    getInfo: () => ({ usbVendorId: 5446, usbProductId: 424 }),
    open: vi.fn(async ({ baudRate }: { baudRate: number }) => {
      if (port.readable) throw new DOMException('The port is already open.', 'InvalidStateError');
      port.readable = openStream();
      port.writable = new WritableStream({ write: (bytes) => void written.push(...bytes) });
      if (text) sending = setInterval(() => send(baudRate === speed ? text : noise), 1000);
    }),
    close: vi.fn(async () => {
      if (port.readable?.locked || port.writable?.locked) throw new TypeError('Cannot cancel a locked stream');
      clearInterval(sending);
      port.readable = port.writable = null;
    }),
  };
  return {
    port: port as typeof port & SerialPort,
    send,
    written,
    /** A fault on the line ends the stream, and the port makes a new one. */
    overrun(): void {
      const ended = controller;
      port.readable = openStream();
      ended?.error(new DOMException('Buffer overrun', 'BufferOverrunError'));
    },
    unplug(): void {
      clearInterval(sending);
      port.readable = null;
      controller?.error(new DOMException('The device has been lost.', 'NetworkError'));
    },
  };
}
