/*
 * Encodes messages with node-mavlink as an independent sender and checks that the app reads back
 * what was sent. Binary cases pass through `encode`, then `splitMavlinkFrames`, then
 * `decodeMavlinkMessage`, while JSON cases go straight to `decodeMavlinkJson`. `position` and
 * `placed` are one message and its expected decoding, shared by several tests, so a change to one
 * needs the same change in the other.
 */
import { common, MavLinkProtocolV1, MavLinkProtocolV2, minimal } from 'node-mavlink';
import { expect, test } from 'vitest';
import { MavlinkMessageId, splitMavlinkFrames } from './mavlink-frames';
import { decodeMavlinkJson, decodeMavlinkMessage, quaternionToEuler } from './mavlink-messages';

type Message = Parameters<MavLinkProtocolV2['serialize']>[0];

const message = <Kind extends Message>(kind: new () => Kind, fields: Partial<Kind>): Kind =>
  Object.assign(new kind(), fields);

const drone = 7;
/**
 * The copy into a new Uint8Array gives the frame a buffer of its own, as the splitter's type asks.
 */
const encode = (sent: Message, version = 2): Uint8Array<ArrayBuffer> => {
  const protocol = version === 1 ? new MavLinkProtocolV1(drone, 1) : new MavLinkProtocolV2(drone, 1);
  return new Uint8Array(protocol.serialize(sent, 3));
};
const join = (...parts: Uint8Array[]) => new Uint8Array(parts.flatMap((part) => [...part]));

/**
 * In the units of the wire: 465,000,000 / 1e7 is 46.5 degrees, 42,500 mm is 42.5 m, and 27,000
 * centidegrees are 270. `alt` is set although the decoder passes over it, so `placed` has no
 * `altMsl`.
 */
const position = message(common.GlobalPositionInt, {
  lat: 465_000_000,
  lon: -80_250_000,
  alt: 1_600_000,
  relativeAlt: 42_500,
  hdg: 27_000,
});
const placed = { lat: 46.5, lon: -8.025, altAgl: 42.5, headingDeg: 270 };

// `toEqual` treats a missing field like undefined but not like null, so an unknown heading must be
// left out, whereas an unknown battery must be null.
test.each<[string, Message, object | null]>([
  ['a position', position, placed],
  [
    'a position to the north',
    message(common.GlobalPositionInt, { lat: 10_000_000 }),
    { lat: 1, lon: 0, altAgl: 0, headingDeg: 0 },
  ],
  [
    'an unknown heading',
    message(common.GlobalPositionInt, { lat: 10_000_000, hdg: 65_535 }),
    { lat: 1, lon: 0, altAgl: 0 },
  ],
  ['no position yet', message(common.GlobalPositionInt, { relativeAlt: 5 }), null],
  [
    'an armed drone',
    message(minimal.Heartbeat, { baseMode: minimal.MavModeFlag.SAFETY_ARMED, systemStatus: 4 }),
    { armed: true, systemStatus: 4 },
  ],
  [
    'its battery',
    message(common.SysStatus, { voltageBattery: 12_600, batteryRemaining: 64 }),
    { battery: 64, voltage: 12.6 },
  ],
  [
    'a battery that nobody measures',
    message(common.SysStatus, { voltageBattery: 65_535, batteryRemaining: -1 }),
    { battery: null, voltage: null },
  ],
  ['each battery', message(common.BatteryStatus, { batteryRemaining: 31 }), { battery: 31 }],
  ['satellites', message(common.GpsRawInt, { fixType: 3, satellitesVisible: 255 }), { fixType: 3, satellites: null }],
  [
    'its home',
    message(common.HomePosition, { latitude: 10_000_000, longitude: 20_000_000, altitude: 500_000 }),
    { home: { lat: 1, lon: 2, altMsl: 500 } },
  ],
  [
    'a level gimbal',
    message(common.GimbalDeviceAttitudeStatus, { q: [1, 0, 0, 0] }),
    { gimbal: { rollDeg: 0, pitchDeg: 0, yawDeg: 0 } },
  ],
  ['what the app doesn’t read', message(common.Ping, { seq: 5 }), null],
])('a drone tells %s', (_, sent, update) => {
  // Split without checksums on purpose: Ping has no entry among the checksum extras, so a checked
  // split would drop it and leave no frame to decode.
  const [frame] = splitMavlinkFrames(encode(sent)).messages;
  expect(frame.sysId).toBe(drone);
  expect(decodeMavlinkMessage(frame)).toEqual(update);
});

test('frames of both versions come whole, however the stream is cut', () => {
  const stream = join(new Uint8Array([1, 2]), encode(position, 1), encode(position));
  // Both ends count: at 0 the first part is empty, at the full length the second is. Cuts within a
  // header test that a frame of unknown length waits in `rest`.
  for (let cut = 0; cut <= stream.length; cut++) {
    const first = splitMavlinkFrames(stream.slice(0, cut));
    const second = splitMavlinkFrames(join(first.rest, stream.slice(cut)));
    const messages = [...first.messages, ...second.messages];
    expect(messages.map(({ msgId }) => msgId)).toEqual([33, 33]);
    expect(messages.map(decodeMavlinkMessage)).toEqual([placed, placed]);
  }
});

test('what looks like a frame in the signature of a message is none', () => {
  const protocol = new MavLinkProtocolV2(drone, 1, MavLinkProtocolV2.IFLAG_SIGNED);
  // The link id 0xfe is the first byte of the signature and also the start byte of version 1.
  // Unless all 13 signature bytes are skipped, a false frame would start there.
  const signed = new Uint8Array(protocol.sign(protocol.serialize(position, 3), 0xfe, Buffer.alloc(32)));
  for (const isChecked of [false, true]) {
    const { messages, rest } = splitMavlinkFrames(join(signed, signed, encode(position)), isChecked);
    expect(messages.map(decodeMavlinkMessage)).toEqual([placed, placed, placed]);
    expect(rest).toHaveLength(0);
  }
});

test('with checksums, noise is no drone, and a frame within it is found', () => {
  let seed = 1;
  const noise = Uint8Array.from({ length: 50_000 }, () => {
    // A fixed seed gives the same noise in each run. The product stays below 2^53, so it is exact,
    // and the array keeps the low eight bits.
    seed = (seed * 48_271) % 2_147_483_647;
    return seed >> 8;
  });
  // Shows that the noise does look like frames, without which the checked split below would prove
  // little.
  expect(splitMavlinkFrames(noise).messages.length).toBeGreaterThan(100);
  const broken = encode(position);
  // Byte 14 is the fifth of the payload, behind the 10 of the header, so the frame keeps its
  // length and id and only the checksum fails.
  broken[14] ^= 1;
  // The start of a frame that was cut off takes nothing from the next one.
  const stream = join(noise, broken, encode(position).slice(0, 12), encode(position), new Uint8Array(300));
  // The 300 zeros outlast the longest possible frame, 10 + 255 + 2 + 13 = 280 bytes, so no false
  // start before them is left waiting for more.
  expect(splitMavlinkFrames(stream, true).messages).toHaveLength(1);
  const all = [minimal.Heartbeat, common.SysStatus, common.GpsRawInt, common.Attitude, common.VfrHud];
  const others = [common.BatteryStatus, common.HomePosition, common.GimbalDeviceAttitudeStatus];
  const read = splitMavlinkFrames(join(...[...all, ...others].map((kind) => encode(new kind()))), true).messages;
  // 33 is added because the split above already covers it. A wrong `extra`, or a newly read
  // message without a sample here, makes the sets differ.
  expect(new Set([33, ...read.map(({ msgId }) => msgId)])).toEqual(new Set(Object.values(MavlinkMessageId)));
});

test.each([
  [{ mavpackettype: 'HEARTBEAT', base_mode: 129 }, { armed: true }],
  [{ msgid: 33, lat: 465_000_000, lon: -80_250_000, relative_alt: 42_500, hdg: 27_000 }, placed],
  [
    { mavpackettype: 'SYS_STATUS', payload: { battery_remaining: 80 } },
    { battery: 80, voltage: null },
  ],
  [{ mavpackettype: 'GLOBAL_POSITION_INT' }, null],
  [{ msgid: 33, lat: 950_000_000, lon: 80_000_000 }, null],
  [['HEARTBEAT'], null],
])('a bridge’s message %j', (sent, update) => {
  expect(decodeMavlinkJson(sent)).toEqual(update);
});

test('a camera that points straight down doesn’t leave the scale', () => {
  // The sine comes to slightly less than -1 here, for which `Math.asin` gives NaN unless it is
  // clamped first.
  expect(quaternionToEuler(Math.SQRT1_2, 0, -Math.SQRT1_2 - 1e-9, 0).pitchDeg).toBe(-90);
});
