/** Where a PMTiles reader gets its bytes. The renderer knows a reader by the key of its source. */
import { FetchSource, type RangeResponse, type Source } from 'pmtiles';
import { decodeBase64 } from '../core/base64';
import { errorText } from '../core/error-text';
import { host } from '../core/host';

/** A file of the Android shell's store, read through its plugin. */
export class BridgeByteSource implements Source {
  readonly name: string;
  /** Of the whole file, as the last answer told. */
  total: number | null = null;

  constructor(name: string) {
    this.name = name;
  }

  getKey = (): string => this.name;

  async getBytes(position: number, length: number): Promise<RangeResponse> {
    const plugin = host().archiveFiles;
    if (!plugin) throw new Error('native archive storage is unavailable');
    const { data, total } = await plugin.read({ name: this.name, position, length });
    if (typeof total === 'number' && Number.isFinite(total) && total >= 0) this.total = total;
    return { data: decodeBase64(data).buffer };
  }
}

/** A file on a server, under a name of its own. */
export class NamedFetchSource extends FetchSource {
  readonly key: string;

  constructor(url: string, key: string) {
    super(url);
    this.key = key;
  }

  override getKey(): string {
    return this.key;
  }
}

export const probeLimit = 15_000; // ms

export type RangeProbe =
  | { range: string; status: number; contentRange: string | null; reason: string | null; bytes: number }
  | { range: string; error: string };

/** Asks a server for some bytes, and notes what comes back. */
export async function probeRange(url: string, start: number, end: number): Promise<RangeProbe> {
  const range = `bytes=${start}-${end}`;
  try {
    const response = await fetch(url, { headers: { Range: range }, signal: AbortSignal.timeout(probeLimit) });
    const { byteLength: bytes } = await response.arrayBuffer();
    const { status, headers } = response;
    return { range, status, contentRange: headers.get('content-range'), reason: headers.get('x-quarl-reason'), bytes };
  } catch (error) {
    return { range, error: errorText(error) };
  }
}

/** The length of the whole file in "bytes 0-6/1234"; null when the server didn't tell. */
export function contentRangeTotal(contentRange: string | null | undefined): number | null {
  const total = contentRange?.match(/\/\s*(\d+)\s*$/)?.[1];
  return total === undefined ? null : Number(total);
}
