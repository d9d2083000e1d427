/**
 * Finds out how a frame carries its event: as XML, or as protobuf behind one of two headers. Both begin with the same
 * byte: that of the network has it again after the version, that of a stream gives the length.
 */
export type TakFraming = {
  kind: 'xml' | 'protobuf' | 'unknown';
  /** Of the protocol: 0 for XML, -1 when it isn't known. */
  version: number;
  payload: Uint8Array;
};

const magic = 0xbf;
const lessThan = 0x3c;
const longestLength = 6; // bytes

const unknown: TakFraming = { kind: 'unknown', version: -1, payload: new Uint8Array() };

export function detectTakFraming(frame: Uint8Array): TakFraming {
  if (frame[0] === lessThan) return { kind: 'xml', version: 0, payload: frame };
  if (frame[0] !== magic || frame.length < 2) return unknown;
  if (frame[2] === magic) {
    const version = frame[1];
    return { kind: version === 0 ? 'xml' : 'protobuf', version, payload: frame.subarray(3) };
  }
  let length = 0;
  for (let index = 0; index < longestLength && index + 1 < frame.length; index++) {
    const byte = frame[index + 1];
    length += (byte & 0x7f) * 2 ** (7 * index);
    if (byte & 0x80) continue;
    const start = index + 2;
    const isWhole = start + length <= frame.length;
    return isWhole ? { kind: 'protobuf', version: 1, payload: frame.subarray(start, start + length) } : unknown;
  }
  return unknown;
}
