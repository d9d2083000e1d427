/** On a cable and over Wi-Fi the messages of a radio stand in a stream: each behind a header with its length. */
import type { RadioEvent } from './radio-event';
import { decodeFromRadio } from './read-packets';

const firstByte = 0x94;
const secondByte = 0xc3;
const headerLength = 4;
const longestFrame = 512;

export const frameMeshPacket = (bytes: Uint8Array): Uint8Array<ArrayBuffer> =>
  new Uint8Array([firstByte, secondByte, bytes.length >> 8, bytes.length & 0xff, ...bytes]);

/** Radios also print text between the frames, and a text can look like the start of one. */
export class MeshStreamFramer {
  #rest = new Uint8Array();

  /** Gives the events that are complete with these bytes. */
  feed(chunk: Uint8Array): RadioEvent[] {
    const bytes = new Uint8Array(this.#rest.length + chunk.length);
    bytes.set(this.#rest);
    bytes.set(chunk, this.#rest.length);
    const events: RadioEvent[] = [];
    let start = bytes.indexOf(firstByte);
    while (start >= 0) {
      const [, second = secondByte, high = 0, low = 0] = bytes.subarray(start, start + headerLength);
      const length = high * 256 + low;
      if (second !== secondByte || length > longestFrame) {
        start = bytes.indexOf(firstByte, start + 1);
        continue;
      }
      const end = start + headerLength + length;
      if (end > bytes.length) break;
      const event = decodeFromRadio(bytes.subarray(start + headerLength, end));
      if (event) events.push(event);
      start = bytes.indexOf(firstByte, end);
    }
    this.#rest = start < 0 ? new Uint8Array() : bytes.slice(start);
    return events;
  }
}
