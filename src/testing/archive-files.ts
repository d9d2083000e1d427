/** Storage for archive files in memory, and the Android shell's store made of it. Gaps take no room. */
import type { Source } from 'pmtiles';
import { archiveFolder, listPrivateArchiveFiles } from '../archives/archive-files';
import { GatheredStream } from '../archives/gathered-stream';
import type { Bytes } from '../archives/join-bytes';
import { decodeBase64, encodeBase64 } from '../core/base64';
import type { ArchiveFilesPlugin } from '../core/host-plugins';

/** Those in the browser's private folder. */
export async function removeArchiveFiles(): Promise<void> {
  for (const { name } of await listPrivateArchiveFiles()) await (await archiveFolder()).removeEntry(name);
}

type Run = { position: number; bytes: Bytes };

export class MemoryFile {
  runs: Run[] = [];
  /** What the last stream came to. */
  outcome: 'open' | 'closed' | 'aborted' = 'open';

  get size(): number {
    return Math.max(0, ...this.runs.map(({ position, bytes }) => position + bytes.length));
  }

  write = async (position: number, bytes: Bytes): Promise<void> => {
    this.runs.push({ position, bytes });
  };

  read(start: number, length: number): Bytes {
    const found = new Uint8Array(Math.max(0, Math.min(length, this.size - start)));
    for (const { position, bytes } of this.runs) {
      const from = Math.max(start, position);
      const to = Math.min(start + length, position + bytes.length);
      if (from < to) found.set(bytes.subarray(from - position, to - position), from - start);
    }
    return found;
  }

  createWritable = async (): Promise<GatheredStream> =>
    new GatheredStream({
      write: (position, bytes) => this.write(position, bytes),
      close: async () => this.end('closed'),
      abort: async () => this.end('aborted'),
    });

  private end(outcome: 'closed' | 'aborted'): void {
    this.outcome = outcome;
  }

  source: Source = {
    getKey: () => 'memory',
    getBytes: async (offset, length) => ({ data: this.read(offset, length).buffer }),
  };
}

/** `files` is what the store keeps; a file appears in it when its writing is finished. */
export function fakeArchiveStore(files = new Map<string, MemoryFile>()) {
  const writing = new Map<string | number, { name: string; file: MemoryFile }>();
  const plugin: ArchiveFilesPlugin = {
    info: async () => ({ available: true, freeBytes: 5000, totalBytes: 9000 }),
    releaseHandles: async () => writing.clear(),
    list: async () => ({ files: [...files].map(([name, { size }]) => ({ name, size })) }),
    delete: async ({ name }) => ({ deleted: files.delete(name) }),
    stat: async ({ name }) => ({ exists: files.has(name), size: files.get(name)?.size ?? Number.NaN }),
    async read({ name, position, length }) {
      const file = files.get(name);
      if (!file) throw new Error(`no file ${name}`);
      return { data: await encodeBase64(file.read(position, length)), total: file.size };
    },
    async open({ name }) {
      const token = `t${writing.size}`;
      writing.set(token, { name, file: new MemoryFile() });
      return { token };
    },
    async write({ token, position, data }) {
      const bytes = decodeBase64(data);
      await writing.get(token)?.file.write(position, bytes);
      return { written: bytes.length };
    },
    async close({ token }) {
      const written = writing.get(token);
      if (written) files.set(written.name, written.file);
    },
    abort: async ({ token }) => void writing.delete(token),
  };
  return { plugin, files };
}
