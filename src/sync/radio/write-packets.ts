/** What the app tells a mesh radio, and through it the TAK devices on the mesh. */
import { PbfWriter } from 'pbf';
import { allChatRooms } from '../../exchange/cot/cot-record';
import { broadcastNode } from './radio-event';
import { cyanTeam, memberRole } from './tak-groups';

type Write = (writer: PbfWriter) => void;

/** Radios leave out what is 0 or empty, as the format has it. */
const number =
  (field: number, value = 0): Write =>
  (writer) =>
    void (value && writer.writeVarintField(field, value));
const fixed =
  (field: number, value = 0): Write =>
  (writer) =>
    void (value && writer.writeFixed32Field(field, value));
const text =
  (field: number, value = ''): Write =>
  (writer) =>
    void (value && writer.writeStringField(field, value));
const bytes =
  (field: number, value: Uint8Array): Write =>
  (writer) =>
    writer.writeBytesField(field, value);

const write = (...fields: Write[]): Uint8Array<ArrayBuffer> => {
  const writer = new PbfWriter();
  for (const field of fields) field(writer);
  return new Uint8Array(writer.finish());
};

const message = (field: number, ...fields: Write[]): Write => bytes(field, write(...fields));

/** Asks the radio for all that it knows. It answers with the same number at the end. */
export const encodeWantConfig = (nonce: number) => write((writer) => writer.writeVarintField(3, nonce));

export const encodeHeartbeat = () => write(message(7));

/** To everybody on the radio's first channel, unless told otherwise. The radio adds the rest. */
export const encodeMeshPacket = (port: number, payload: Uint8Array, channel = 0, to = broadcastNode) =>
  write(
    message(
      1,
      fixed(2, to),
      number(3, channel),
      message(4, (writer) => writer.writeVarintField(1, port), bytes(2, payload)),
    ),
  );

export type TakPli = {
  callsign: string;
  uid: string;
  role?: number;
  team?: number;
  /** Percent. */
  battery?: number;
  lat: number;
  lon: number;
  altitude?: number;
  speed?: number;
  course?: number;
};

const toFixedDegrees = (degrees: number): number => Math.round(degrees * 1e7);
/** From 0 to 359, which stands for a course that isn't known, too. */
const toCourse = (course = 0): number => Math.round(((course % 360) + 360) % 360) % 360;

export function encodeTakPli(report: TakPli): Uint8Array<ArrayBuffer> {
  const { callsign, uid, role = memberRole, team = cyanTeam, battery, lat, lon } = report;
  const { altitude = 0, speed = 0, course } = report;
  return write(
    message(2, text(1, callsign), text(2, uid)),
    ...(role || team ? [message(3, number(1, role), number(2, team))] : []),
    ...(Number.isFinite(battery) ? [message(4, number(1, Math.round(Number(battery))))] : []),
    message(
      5,
      fixed(1, toFixedDegrees(lat)),
      fixed(2, toFixedDegrees(lon)),
      number(3, Math.round(altitude)),
      number(4, Math.max(0, Math.round(speed))),
      number(5, Number.isFinite(course) ? toCourse(course) : 0),
    ),
  );
}

export type TakChatPacket = { callsign: string; uid: string; messageId?: string; message: string };

export const encodeTakChatPacket = (chat: TakChatPacket): Uint8Array<ArrayBuffer> =>
  write(
    message(2, text(1, chat.callsign), text(2, chat.messageId ? `${chat.uid}|${chat.messageId}` : chat.uid)),
    message(6, text(1, chat.message), text(2, allChatRooms)),
  );
