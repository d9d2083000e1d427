/** Reads the messages of mesh radios, whose fields are known by their numbers. */
import { PbfReader } from 'pbf';

/** Of a number with 64 fixed bits there is only the lower half. */
export type MeshField = { number: number; value: number | Uint8Array };

function take(reader: PbfReader, length: number): Uint8Array {
  const start = reader.pos;
  reader.pos += length;
  if (reader.pos > reader.length) throw new RangeError('field overruns message');
  return reader.buf.subarray(start, reader.pos);
}

function readVarint(reader: PbfReader): number {
  const value = reader.readVarint(true);
  if (reader.pos > reader.length) throw new RangeError('number overruns message');
  return value;
}

const fixedLengths = new Map([
  [1, 8],
  [5, 4],
]);

function readValue(reader: PbfReader, wireType: number): MeshField['value'] {
  if (wireType === 0) return readVarint(reader);
  if (wireType === 2) return take(reader, readVarint(reader) >>> 0);
  const length = fixedLengths.get(wireType);
  if (!length) throw new RangeError(`unsupported wire type ${wireType}`);
  return new PbfReader(take(reader, length)).readFixed32();
}

/** In their order. Null when the message is malformed: a part of it says nothing reliable. */
export function parseMeshProtobufFields(bytes: Uint8Array): MeshField[] | null {
  const reader = new PbfReader(bytes);
  const fields: MeshField[] = [];
  try {
    while (reader.pos < reader.length) {
      const key = readVarint(reader);
      const number = Math.floor(key / 8);
      if (number < 1) return null;
      fields.push({ number, value: readValue(reader, key & 7) });
    }
    return fields;
  } catch {
    return null;
  }
}

export type MeshMessage = {
  has(number: number): boolean;
  /** 0 for a missing field. They throw where the message has bytes in its place. */
  uint32(number: number): number;
  int32(number: number): number;
  /** Empty for a missing field. */
  text(number: number): string;
  bytes(number: number): Uint8Array | null;
  /** Null where it isn't there. One that is malformed is empty. */
  message(number: number): MeshMessage | null;
};

/** Of a field that is repeated, the last counts. */
function accessFields(fields: MeshField[]): MeshMessage {
  const values = new Map(fields.map(({ number, value }) => [number, value]));
  const bytes = (number: number): Uint8Array | null => {
    const value = values.get(number);
    return value instanceof Uint8Array ? value : null;
  };
  const toNumber = (number: number): number => {
    const value = values.get(number) ?? 0;
    if (typeof value !== 'number') throw new TypeError(`field ${number} is no number`);
    return value;
  };
  return {
    has: (number) => values.has(number),
    uint32: (number) => toNumber(number) >>> 0,
    int32: (number) => toNumber(number) | 0,
    text: (number) => new TextDecoder().decode(bytes(number) ?? undefined),
    bytes,
    message(number) {
      const inner = bytes(number);
      return inner && accessFields(parseMeshProtobufFields(inner) ?? []);
    },
  };
}

/** Null when it is malformed. */
export function openMeshMessage(bytes: Uint8Array): MeshMessage | null {
  const fields = parseMeshProtobufFields(bytes);
  return fields && accessFields(fields);
}
