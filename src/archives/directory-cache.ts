import { type Header, ResolvedValueCache, type Source } from 'pmtiles';
import { contentLimit, directoryLimit, refuseCompression, refuseLongerThan, unpackUpTo } from './unpack';

/**
 * What readers keep of an archive: its header and directories. Tiles that need the same part read it once. The reader's
 * usual cache would also keep a failed read, and leave that part of the map blank for good.
 */
export class DirectoryCache extends ResolvedValueCache {
  #reads = new Map<string, Promise<unknown>>();

  constructor() {
    super(100, false, unpackUpTo(directoryLimit));
  }

  /** Refuses an archive whose tiles could not be drawn. */
  override getHeader(source: Source) {
    return this.#join(source.getKey(), async () => {
      const header = await super.getHeader(source);
      refuseCompression(header.tileCompression);
      refuseLongerThan(contentLimit, header.jsonMetadataLength);
      return header;
    });
  }

  /** Takes no signal: the read goes on for the other tiles when one isn't wanted any more. */
  override getDirectory(source: Source, offset: number, length: number, header: Header) {
    const key = `${source.getKey()}|${header.etag ?? ''}|${offset}|${length}`;
    return this.#join(key, async () => {
      refuseLongerThan(directoryLimit, length);
      return super.getDirectory(source, offset, length, header);
    });
  }

  #join<Part>(key: string, read: () => Promise<Part>): Promise<Part> {
    const running = this.#reads.get(key) as Promise<Part> | undefined;
    if (running) return running;
    const reading = read()
      .catch(nameDamage)
      .finally(() => this.#reads.delete(key));
    this.#reads.set(key, reading);
    return reading;
  }
}

/** The reader tells of what it met, not of what that means. */
function nameDamage(error: Error): never {
  const isOfParser = /varint|outside the bounds|empty directory/i.test(error.message);
  throw isOfParser ? new Error('its directory is damaged', { cause: error }) : error;
}
