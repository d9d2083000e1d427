/** A link to a device on a cable: a drone's radio, a detector. On Android it can be searched for among all adapters. */
import { errorText } from '../../core/error-text';
import type { UsbSerialDevice, UsbSerialPlugin } from '../../core/host-plugins';
import { markForTranslation } from '../../core/i18n/translation';
import { type BytePort, freePort, isTakenPort, type PortInfo } from '../../core/ports/byte-port';
import { createUsbSerialPort } from '../../core/ports/serial-ports';
import { untilStopped } from '../../core/timing';
import type { CableInfo } from './link-hooks';
import { OvertakenError } from './link-list';

type Options = {
  /** For the browser's log. */
  name: string;
  /** Called for each port that is tried. Answers with what takes its bytes, and calls `hear` when it understood some. */
  listen(hear: () => void): (bytes: Uint8Array<ArrayBuffer>) => void;
  /** When the link opens, and when it or a search ends. `error` is there when an open link was lost or taken. */
  onChange(error?: unknown): void;
};

type PortChoice = { baudRate: number; deviceId?: number; portIndex?: number };

const serialRates = [57_600, 115_200, 230_400, 460_800, 921_600];
const listeningTime = 2500; // ms

const portsOf = ({ deviceId, portCount = 1 }: UsbSerialDevice): PortChoice[] =>
  Array.from({ length: Math.max(1, portCount) }).flatMap((_, portIndex) =>
    serialRates.map((baudRate) => ({ deviceId, portIndex, baudRate })),
  );

export class CableLink {
  /** Null until a port is open, and while one is searched for. */
  info: CableInfo | null = null;
  /** What is open, or being tried. */
  #port: BytePort | null = null;
  #search: AbortController | null = null;
  readonly #options: Options;

  constructor(options: Options) {
    this.#options = options;
  }

  async open(port: BytePort): Promise<CableInfo> {
    this.close();
    try {
      const info = await this.#openPort(port);
      if (this.#port !== port) throw new OvertakenError();
      return this.#noteOpen({ ...info, mode: 'manual' });
    } catch (error) {
      if (this.#port !== port) throw new OvertakenError();
      this.#port = null;
      throw error;
    }
  }

  /** Tries all adapters, ports and speeds. `explain` says that none was right. */
  async search(
    plugin: UsbSerialPlugin,
    explain: (adapters: number, reason: { detail: string }) => string,
  ): Promise<CableInfo> {
    this.close();
    const search = new AbortController();
    this.#search = search;
    const checkGoesOn = (): void => search.signal.throwIfAborted();
    const { devices = [] } = await plugin.listDevices().catch(() => ({ devices: [] }));
    await freePort(plugin);
    checkGoesOn();
    let failure = '';
    for (const choice of devices.flatMap(portsOf)) {
      try {
        const info = await untilStopped(this.#probe(plugin, choice), search.signal);
        checkGoesOn();
        return this.#noteOpen({ ...info, mode: 'auto' });
      } catch (error) {
        failure = errorText(error);
        checkGoesOn();
        await this.#port?.close();
        checkGoesOn();
      }
    }
    this.close();
    if (devices.length === 0) throw new Error(markForTranslation('No supported USB serial adapters found'));
    throw new Error(explain(devices.length, { detail: failure && ` (${failure})` }));
  }

  /** Also ends a search. */
  close(error?: unknown): void {
    const port = this.#port;
    const wasUsed = port !== null || this.#search !== null;
    const loss = this.info ? error : undefined;
    this.#search?.abort(new OvertakenError());
    this.info = this.#port = this.#search = null;
    void port?.close();
    if (wasUsed) this.#options.onChange(loss);
  }

  /** Fails unless something is understood in time. */
  async #probe(plugin: UsbSerialPlugin, choice: PortChoice): Promise<PortInfo> {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let hear = (): void => {};
    const heard = new Promise<void>((resolve, reject) => {
      hear = resolve;
      timer = setTimeout(() => reject(new Error(`timeout at ${choice.baudRate} baud`)), listeningTime);
    });
    try {
      const [info] = await Promise.all([this.#openPort(createUsbSerialPort({ plugin, ...choice }), hear), heard]);
      return info;
    } finally {
      clearTimeout(timer);
    }
  }

  #openPort(port: BytePort, hear = (): void => {}): Promise<PortInfo> {
    port.onData(this.#options.listen(hear));
    port.onError((error) => {
      console.warn(`[${this.#options.name}] native error`, errorText(error));
      // A search goes on with the next port, unless somebody else wants this one.
      if (this.#port === port && (!this.#search || isTakenPort(error))) this.close(error);
    });
    this.#port = port;
    return port.open();
  }

  #noteOpen(info: CableInfo): CableInfo {
    this.info = info;
    this.#search = null;
    this.#options.onChange();
    return info;
  }
}
