/**
 * Writes a file in long runs: a call to the storage has a fixed cost, however little it carries. What continues at the
 * end of the last write waits in memory until 4 MiB have come together.
 */
import { type Bytes, joinBytes } from './join-bytes';

export type StorageSink = {
  /** The bytes are the sink's to keep. */
  write(position: number, bytes: Bytes): Promise<void>;
  /** What was written becomes the file's content. */
  close(): Promise<void>;
  /** What was written is dropped. */
  abort(): Promise<void>;
};

export type PositionedWrite = { type: 'write'; position?: number; data: Bytes };

const runLimit = 4 * 1024 * 1024;

export class GatheredStream {
  #sink: StorageSink;
  #position = 0;
  #pending: Bytes[] = [];
  #pendingLength = 0;
  #isClosed = false;

  constructor(sink: StorageSink) {
    this.#sink = sink;
  }

  /** Bytes without a position go to the end of the last write. They must not be changed afterwards. */
  async write(chunk: Bytes | PositionedWrite): Promise<void> {
    if (this.#isClosed) throw new Error('write after close');
    const { data, position } = chunk instanceof Uint8Array ? { data: chunk } : chunk;
    if (position !== undefined) await this.seek(position);
    if (data.length === 0) return;
    this.#pending.push(data);
    this.#pendingLength += data.length;
    this.#position += data.length;
    if (this.#pendingLength >= runLimit) await this.#flush();
  }

  async seek(position: number): Promise<void> {
    if (position === this.#position) return;
    await this.#flush();
    this.#position = position;
  }

  async #flush(): Promise<void> {
    const length = this.#pendingLength;
    if (length === 0) return;
    const run = joinBytes(this.#pending);
    this.#pending = [];
    this.#pendingLength = 0;
    await this.#sink.write(this.#position - length, run);
  }

  async close(): Promise<void> {
    if (this.#isClosed) return;
    await this.#flush();
    await this.#sink.close();
    this.#isClosed = true; // a file that could not be closed can still be aborted
  }

  async abort(): Promise<void> {
    if (this.#isClosed) return;
    this.#isClosed = true;
    this.#pending = [];
    this.#pendingLength = 0;
    // The failure that led here is the one to tell of.
    await this.#sink.abort().catch(() => {});
  }
}
