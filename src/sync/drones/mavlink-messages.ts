/** What the messages of a drone say: as bytes, or as JSON from a bridge. */
import { isRecord } from '../../core/is-record';
import { type MavlinkFrame, MavlinkMessageId, type MavlinkMessageName } from './mavlink-frames';

export type Attitude = { rollDeg: number; pitchDeg: number; yawDeg: number };

/** What one message tells. Only its own fields are there; null stands for what the sender doesn't know. */
export type MavlinkUpdate = {
  armed?: boolean;
  systemStatus?: number;
  /** Percent and volts. */
  battery?: number | null;
  voltage?: number | null;
  fixType?: number;
  satellites?: number | null;
  attitude?: Attitude;
  lat?: number;
  lon?: number;
  /** Metres above home, and above the sea. */
  altAgl?: number;
  altMsl?: number | null;
  headingDeg?: number | null;
  /** Metres a second. */
  groundspeed?: number | null;
  climb?: number | null;
  home?: { lat: number; lon: number; altMsl: number };
  gimbal?: Attitude;
};

const degrees = 180 / Math.PI;
const armedFlag = 128;
const unknownHeading = 65_535;

const knownPercent = (percent: number): number | null => (percent < 0 ? null : percent);
const volts = (millivolts: number): number | null =>
  millivolts === 0 || millivolts === 65_535 ? null : millivolts / 1000;
const knownCount = (count: number): number | null => (count === 255 ? null : count);
const inDegrees = (roll: number, pitch: number, yaw: number): Attitude => ({
  rollDeg: roll * degrees,
  pitchDeg: pitch * degrees,
  yawDeg: yaw * degrees,
});

/** In degrees x 10^7. 0, 0 is what a drone without a position sends, and a damaged message can name any place. */
const isPlace = (lat: number, lon: number): boolean =>
  (lat !== 0 || lon !== 0) && Math.abs(lat) <= 90e7 && Math.abs(lon) <= 180e7;

/** In degrees x 10^7, millimetres and centidegrees. */
function position(lat: number, lon: number, height: number, heading: number): MavlinkUpdate | null {
  if (!isPlace(lat, lon)) return null;
  return {
    lat: lat / 1e7,
    lon: lon / 1e7,
    altAgl: height / 1000,
    ...(heading !== unknownHeading && { headingDeg: heading / 100 }),
  };
}

const homePosition = (lat: number, lon: number, altitude: number): MavlinkUpdate | null =>
  isPlace(lat, lon) ? { home: { lat: lat / 1e7, lon: lon / 1e7, altMsl: altitude / 1000 } } : null;

/** Of a + bi + cj + dk. */
export function quaternionToEuler(a: number, b: number, c: number, d: number): Attitude {
  const sine = 2 * (a * c - d * b);
  return inDegrees(
    Math.atan2(2 * (a * b + c * d), 1 - 2 * (b * b + c * c)),
    Math.asin(Math.max(-1, Math.min(1, sine))),
    Math.atan2(2 * (a * d + b * c), 1 - 2 * (c * c + d * d)),
  );
}

// Bytes

type Reader = {
  u8(at: number): number;
  i8(at: number): number;
  u16(at: number): number;
  i16(at: number): number;
  i32(at: number): number;
  f32(at: number): number;
};

/** Senders leave out the zeros at the end of a message. */
const longestRead = 36;

function readPayload(payload: Uint8Array): Reader {
  const bytes = new Uint8Array(Math.max(longestRead, payload.length));
  bytes.set(payload);
  const view = new DataView(bytes.buffer);
  return {
    u8: (at) => view.getUint8(at),
    i8: (at) => view.getInt8(at),
    u16: (at) => view.getUint16(at, true),
    i16: (at) => view.getInt16(at, true),
    i32: (at) => view.getInt32(at, true),
    f32: (at) => view.getFloat32(at, true),
  };
}

const binaryMessages: Record<MavlinkMessageName, (read: Reader) => MavlinkUpdate | null> = {
  HEARTBEAT: ({ u8 }) => ({ armed: (u8(6) & armedFlag) !== 0, systemStatus: u8(7) }),
  SYS_STATUS: ({ u16, i8 }) => ({ battery: knownPercent(i8(30)), voltage: volts(u16(14)) }),
  GPS_RAW_INT: ({ u8 }) => ({ fixType: u8(28), satellites: knownCount(u8(29)) }),
  ATTITUDE: ({ f32 }) => ({ attitude: inDegrees(f32(4), f32(8), f32(12)) }),
  GLOBAL_POSITION_INT: ({ i32, u16 }) => position(i32(4), i32(8), i32(16), u16(26)),
  VFR_HUD: ({ f32, i16 }) => ({ groundspeed: f32(4), altMsl: f32(8), climb: f32(12), headingDeg: i16(16) }),
  BATTERY_STATUS: ({ i8 }) => ({ battery: knownPercent(i8(35)) }),
  HOME_POSITION: ({ i32 }) => homePosition(i32(0), i32(4), i32(8)),
  GIMBAL_DEVICE_ATTITUDE_STATUS: ({ f32 }) => ({ gimbal: quaternionToEuler(f32(4), f32(8), f32(12), f32(16)) }),
};

const decoders = new Map(
  Object.entries(binaryMessages).map(([name, decode]) => [MavlinkMessageId[name as MavlinkMessageName], decode]),
);

/** Null for a message that isn't read, or says nothing. */
export const decodeMavlinkMessage = ({ msgId, payload }: MavlinkFrame): MavlinkUpdate | null =>
  payload.length > 0 ? (decoders.get(msgId)?.(readPayload(payload)) ?? null) : null;

// JSON

type JsonRecord = Record<string, unknown>;
/** A number of the record; bridges may write it as a text. */
type Field = (name: string, absent?: number) => number;

/** In the order in which they are tried. */
const jsonMessages: [name: MavlinkMessageName, read: (field: Field, fields: JsonRecord) => MavlinkUpdate | null][] = [
  ['GLOBAL_POSITION_INT', (field) => position(field('lat'), field('lon'), field('relative_alt'), field('hdg'))],
  ['HEARTBEAT', (field) => ({ armed: (field('base_mode') & armedFlag) !== 0 })],
  [
    'SYS_STATUS',
    (field) => ({ battery: knownPercent(field('battery_remaining', -1)), voltage: volts(field('voltage_battery')) }),
  ],
  [
    'GPS_RAW_INT',
    (field, fields) => ({
      ...('fix_type' in fields && { fixType: field('fix_type') }),
      satellites: knownCount(field('satellites_visible', 255)),
    }),
  ],
  ['ATTITUDE', (field) => ({ attitude: inDegrees(field('roll'), field('pitch'), field('yaw')) })],
  [
    'VFR_HUD',
    (field, fields) => {
      const known = (name: string): number | null => (fields[name] == null ? null : field(name));
      return {
        groundspeed: known('groundspeed'),
        altMsl: known('alt'),
        climb: known('climb'),
        headingDeg: known('heading'),
      };
    },
  ],
  ['HOME_POSITION', (field) => homePosition(field('latitude'), field('longitude'), field('altitude'))],
];

export function decodeMavlinkJson(message: unknown): MavlinkUpdate | null {
  if (!isRecord(message)) return null;
  const fields = isRecord(message.payload) ? message.payload : message;
  const field: Field = (name, absent = 0) => {
    const value = Number(fields[name] ?? absent);
    return Number.isFinite(value) ? value : absent;
  };
  const found = jsonMessages.find(
    ([name]) => message.mavpackettype === name || message.msgid === MavlinkMessageId[name],
  );
  return found?.[1](field, fields) ?? null;
}
