/** What all links to a receiver have in common, whatever carries the text. */

/** What is known of the link. The labels are shown to the user. */
export type LinkInfo = {
  label: string;
  baudRate?: number;
  usbVendorId?: number;
  usbProductId?: number;
  /** The Bluetooth service that sends the text. */
  service?: string;
  /** The device's own name for itself. */
  name?: string;
};

export interface GnssTransport {
  label: string;
  /** Sets who gets the text, in pieces as they arrive. */
  onData(take: (text: string) => void): void;
  /** Sets who hears of a link that failed after it was open. */
  onError(take: (error: unknown) => void): void;
  open(): Promise<LinkInfo>;
  /** Never fails. May be called again, as it must when a link opens that was closed meanwhile. */
  close(): Promise<void>;
}

/** What a kind of link does while it opens and runs. */
export type Link = {
  /** Bytes are UTF-8, whose characters may be split between two calls. */
  receive(data: string | ArrayBuffer | ArrayBufferView<ArrayBuffer>): void;
  fail(error: unknown): void;
  /** What must be undone, the latest first, when the link closes or fails to open. */
  onClose(undo: () => unknown): void;
  isClosed(): boolean;
};

/** The code of errors that end an open link. */
export const lostLink = (message: string): Error =>
  Object.assign(new Error(message), { code: 'EXTERNAL_GNSS_TRANSPORT' });

export function createTransport(label: string, connect: (link: Link) => Promise<LinkInfo>): GnssTransport {
  let takeText = (_text: string): void => {};
  let takeError = (_error: unknown): void => {};
  let isClosed = false;
  const undoing: (() => unknown)[] = [];
  const utf8 = new TextDecoder();

  const link: Link = {
    receive(data) {
      const text = typeof data === 'string' ? data : utf8.decode(data, { stream: true });
      if (text && !isClosed) takeText(text);
    },
    fail(error) {
      if (!isClosed) takeError(error);
    },
    onClose: (undo) => void undoing.push(undo),
    isClosed: () => isClosed,
  };

  async function close(): Promise<void> {
    isClosed = true;
    for (let undo = undoing.pop(); undo; undo = undoing.pop()) {
      try {
        await undo();
      } catch {
        // The device may have gone already.
      }
    }
  }

  return {
    label,
    onData: (take) => {
      takeText = take;
    },
    onError: (take) => {
      takeError = take;
    },
    async open() {
      try {
        return await connect(link);
      } catch (error) {
        await close();
        throw error;
      }
    },
    close,
  };
}
