/** A receiver on a serial port, as browsers show it. It sends `text` again and again when it is read at its speed. */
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
  const send = (words: string): void => controller?.enqueue(new TextEncoder().encode(words));

  const port = {
    readable: null as ReadableStream<Uint8Array> | null,
    getInfo: () => ({ usbVendorId: 5446, usbProductId: 424 }),
    open: vi.fn(async ({ baudRate }: { baudRate: number }) => {
      if (port.readable) throw new DOMException('The port is already open.', 'InvalidStateError');
      port.readable = openStream();
      if (text) sending = setInterval(() => send(baudRate === speed ? text : noise), 1000);
    }),
    close: vi.fn(async () => {
      if (port.readable?.locked) throw new TypeError('Cannot cancel a locked stream');
      clearInterval(sending);
      port.readable = null;
    }),
  };
  return {
    port: port as typeof port & SerialPort,
    send,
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
