/** Reads the TAK protocol, version 1. Fields are known by their numbers; of one that is repeated, the last counts. */
import { PbfReader } from 'pbf';
import type { CotEvent } from './cot-record';

export type ProtobufField = { fieldNo: number; wireType: number; value: number | Uint8Array };

function readVarint(reader: PbfReader): number {
  try {
    return reader.readVarint();
  } catch {
    throw new RangeError(reader.pos > reader.length ? 'varint overruns buffer' : 'varint too long');
  }
}

function checkRoom(reader: PbfReader, length: number, what: string): void {
  if (reader.pos + length > reader.length) throw new RangeError(`${what} overruns buffer`);
}

function readValue(reader: PbfReader, wireType: number): ProtobufField['value'] {
  if (wireType === 0) return readVarint(reader);
  if (wireType === 1) {
    checkRoom(reader, 8, 'fixed64');
    return reader.readDouble();
  }
  if (wireType === 2) {
    const length = readVarint(reader);
    checkRoom(reader, length, 'length-delimited field');
    reader.pos += length;
    return reader.buf.subarray(reader.pos - length, reader.pos);
  }
  if (wireType === 5) {
    checkRoom(reader, 4, 'fixed32');
    return reader.readFloat();
  }
  throw new RangeError(`unsupported protobuf wire type ${wireType}`);
}

/** Throws a range error when the bytes end too early or are something else. */
export function parseTakProtobufFields(bytes: Uint8Array): ProtobufField[] {
  const reader = new PbfReader(bytes);
  const fields: ProtobufField[] = [];
  while (reader.pos < reader.length) {
    const key = readVarint(reader);
    const wireType = key % 8;
    fields.push({ fieldNo: Math.floor(key / 8), wireType, value: readValue(reader, wireType) });
  }
  return fields;
}

/** Null where the message isn't there. */
function openMessage(value: ProtobufField['value'] | undefined) {
  if (!(value instanceof Uint8Array)) return null;
  const fields = new Map(parseTakProtobufFields(value).map((field) => [field.fieldNo, field.value]));
  return {
    text(fieldNo: number): string {
      const bytes = fields.get(fieldNo);
      return bytes instanceof Uint8Array ? new TextDecoder().decode(bytes) : '';
    },
    number(fieldNo: number): number {
      const number = fields.get(fieldNo);
      return typeof number === 'number' ? number : 0;
    },
    message: (fieldNo: number) => openMessage(fields.get(fieldNo)),
  };
}

type Message = NonNullable<ReturnType<typeof openMessage>>;

export type TakControl = { minProtoVersion: number; maxProtoVersion: number; contactUid: string };
export type TakEvent = Omit<CotEvent, 'staleIso' | 'detailParsed'>;

const readControl = (control: Message): TakControl => ({
  minProtoVersion: control.number(1),
  maxProtoVersion: control.number(2),
  contactUid: control.text(3),
});

function readEvent(event: Message): TakEvent {
  const detail = event.message(15);
  const [contact, group, takv, track] = [2, 3, 6, 7].map((fieldNo) => detail?.message(fieldNo));
  return {
    type: event.text(1),
    uid: event.text(5),
    sendTimeMs: event.number(6),
    startTimeMs: event.number(7),
    staleTimeMs: event.number(8),
    how: event.text(9),
    lat: event.number(10),
    lon: event.number(11),
    hae: event.number(12),
    ce: event.number(13),
    le: event.number(14),
    xmlDetail: detail?.text(1) ?? '',
    endpoint: contact?.text(1) ?? '',
    callsign: contact?.text(2) ?? '',
    groupName: group?.text(1) ?? '',
    groupRole: group?.text(2) ?? '',
    takvPlatform: takv?.text(2) ?? '',
    course: track?.number(2) ?? null,
  };
}

export function decodeTakMessage(bytes: Uint8Array): { control: TakControl | null; event: TakEvent | null } {
  const outer = openMessage(bytes);
  const [control, event] = [outer?.message(1), outer?.message(2)];
  return { control: control ? readControl(control) : null, event: event ? readEvent(event) : null };
}
