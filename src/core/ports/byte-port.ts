/**
 * A link to a device that carries bytes both ways: a receiver, a drone, a radio.
 *
 * What it runs on has one owner. Who opens it takes it from the one before, who is told; otherwise two features would read
 * each other's bytes.
 */
import { markForTranslation } from '../i18n/translation';
import { moduleState } from '../module-state';

/** What is known of the link. The label is shown to the user. */
export type PortInfo = {
  label: string;
  baudRate?: number;
  usbVendorId?: number;
  usbProductId?: number;
  /** The Bluetooth service that carries the bytes. */
  service?: string;
  /** The device's own name for itself. */
  name?: string;
  /** As Android names a device on a cable. */
  deviceName?: string;
};

export interface BytePort {
  label: string;
  /** Sets who gets the bytes, in pieces as they arrive. */
  onData(take: (bytes: Uint8Array<ArrayBuffer>) => void): void;
  /** Sets who hears of a link that failed after it was open, or was taken by another owner. */
  onError(take: (error: unknown) => void): void;
  open(): Promise<PortInfo>;
  /** One after the other. Fails when the device doesn't take them. */
  write(bytes: Uint8Array<ArrayBuffer>): Promise<void>;
  /** Never fails. What was opening is closed as well. */
  close(): Promise<void>;
}

/** What a kind of port does while it opens and runs. */
export type Line = {
  receive(data: ArrayBuffer | ArrayBufferView<ArrayBuffer>): void;
  fail(error: unknown): void;
  /** How bytes are sent. */
  onWrite(send: (bytes: Uint8Array<ArrayBuffer>) => unknown): void;
  /** What must be undone, the latest first, when the port closes or fails to open. */
  onClose(undo: () => unknown): void;
  isClosed(): boolean;
};

type PortOptions = {
  label: string;
  /** What serves one port at a time: the browser's own port or device, or the shell's plugin. */
  hardware: unknown;
  /** Opens only what nobody else uses: for a search that nobody has asked for. */
  isPolite?: boolean;
};

type Owner = { leave(): Promise<void> };

const state = moduleState(() => ({ owners: new Map<unknown, Owner>() }));

const takenMessage = markForTranslation('Another part of the app uses this device now.');
const takenPorts = new WeakSet<object>();

export const isTakenPort = (error: unknown): boolean => takenPorts.has(error as object);

function takenPort(): Error {
  const error = new Error(takenMessage);
  takenPorts.add(error);
  return error;
}

/** Ends whatever uses it, for someone who is about to search it. */
export const freePort = async (hardware: unknown): Promise<void> => state.owners.get(hardware)?.leave();

export function createBytePort(
  { label, hardware, isPolite = false }: PortOptions,
  connect: (line: Line) => Promise<PortInfo>,
): BytePort {
  let takeBytes = (_bytes: Uint8Array<ArrayBuffer>): void => {};
  let takeError = (_error: unknown): void => {};
  let send = (_bytes: Uint8Array<ArrayBuffer>): unknown => {
    throw new Error(`${label}: not open for writing`);
  };
  let isClosed = false;
  let opening: Promise<unknown> | null = null;
  let writing: Promise<unknown> = Promise.resolve();
  const undoing: (() => unknown)[] = [];

  const line: Line = {
    receive(data) {
      const bytes =
        data instanceof ArrayBuffer
          ? new Uint8Array(data)
          : new Uint8Array(data.buffer, data.byteOffset, data.byteLength);
      if (bytes.length > 0 && !isClosed) takeBytes(bytes);
    },
    fail(error) {
      if (!isClosed) takeError(error);
    },
    onWrite: (use) => {
      send = use;
    },
    onClose: (undo) => void undoing.push(undo),
    isClosed: () => isClosed,
  };

  async function undoAll(): Promise<void> {
    for (let undo = undoing.pop(); undo; undo = undoing.pop()) {
      try {
        await undo();
      } catch {
        // The device may have gone already.
      }
    }
  }

  const owner: Owner = {
    async leave() {
      line.fail(takenPort());
      await close();
      await opening?.catch(() => {}); // it undoes what it had done by then
    },
  };

  async function takeHardware(): Promise<void> {
    if (!hardware) return; // opening tells what is missing
    const before = state.owners.get(hardware);
    if (before && isPolite) throw takenPort();
    state.owners.set(hardware, owner);
    await before?.leave();
  }

  async function openNow(): Promise<PortInfo> {
    try {
      await takeHardware();
      if (isClosed) throw new Error(`${label}: disconnected while it was connecting`);
      const info = await connect(line);
      if (isClosed) throw new Error(`${label}: disconnected while it was connecting`);
      return info;
    } catch (error) {
      isClosed = true;
      await undoAll();
      release();
      throw error;
    }
  }

  function release(): void {
    if (state.owners.get(hardware) === owner) state.owners.delete(hardware);
  }

  async function close(): Promise<void> {
    isClosed = true;
    await undoAll();
    if (!opening) release();
  }

  return {
    label,
    onData: (take) => {
      takeBytes = take;
    },
    onError: (take) => {
      takeError = take;
    },
    open() {
      const opened = openNow().finally(() => {
        opening = null;
      });
      opening = opened;
      return opened;
    },
    async write(bytes) {
      const turn = writing.then(() => {
        if (isClosed) throw new Error(`${label}: closed`);
        return send(bytes);
      });
      writing = turn.catch(() => {}); // the next ones may get through
      await turn;
    },
    close,
  };
}
