/*
 * Checks the reading and writing of radio messages against the public Meshtastic schemas. Those
 * schemas build the bytes that decodeFromRadio is given, and parse the bytes that the encoders
 * return, so a wrong field number can't hide by being wrong on both sides. The helpers nest: a
 * payload is wrapped by `packet`, and that by `fromRadio`. The framer is tested on top of this,
 * with such messages in a noisy stream.
 */
import { create, fromBinary, toBinary } from '@bufbuild/protobuf';
import { ATAK, Mesh, Portnums } from '@meshtastic/protobufs';
import { deflateSync, gzipSync, zlibSync } from 'fflate';
import { expect, test } from 'vitest';
import { frameMeshPacket, MeshStreamFramer } from './framing';
import { decodeFromRadio } from './read-packets';
import {
  encodeHeartbeat,
  encodeMeshPacket,
  encodeTakChatPacket,
  encodeTakPli,
  encodeWantConfig,
} from './write-packets';

type FromRadio = Parameters<typeof create<typeof Mesh.FromRadioSchema>>[1];
const fromRadio = (message: FromRadio) => toBinary(Mesh.FromRadioSchema, create(Mesh.FromRadioSchema, message));
/**
 * Just the variant that is set, as its `case` and `value`.
 */
const toRadio = (bytes: Uint8Array) => fromBinary(Mesh.ToRadioSchema, bytes).payloadVariant;

/**
 * The sender has its highest bit set, so it would turn negative if it were read as a signed
 * number. The receiver 0xffffffff stands for everyone. `more` comes last and can replace the
 * payload, as the encrypted case does.
 */
const packet = (portnum: Portnums.PortNum, payload: Uint8Array, more = {}) =>
  fromRadio({
    payloadVariant: {
      case: 'packet',
      value: {
        from: 0xdeadbeef,
        to: 0xffffffff,
        id: 7,
        payloadVariant: { case: 'decoded', value: { portnum, payload } },
        ...more,
      },
    },
  });
const text = (words: string) => new TextEncoder().encode(words);
const tak = (message: Parameters<typeof create<typeof ATAK.TAKPacketSchema>>[1]) =>
  packet(Portnums.PortNum.ATAK_PLUGIN, toBinary(ATAK.TAKPacketSchema, create(ATAK.TAKPacketSchema, message)));
/**
 * Coordinates are whole numbers of 1e-7 degrees: 461234567 is 46.1234567°. A field given as
 * undefined is left out of the message, which makes half a place.
 */
const position = (fields: object) =>
  packet(
    Portnums.PortNum.POSITION_APP,
    toBinary(
      Mesh.PositionSchema,
      create(Mesh.PositionSchema, { latitudeI: 461234567, longitudeI: -80000000, ...fields }),
    ),
  );
const event = '<event uid="a"/>';
/**
 * Latitude and altitude are negative, to show that the sign survives.
 */
const pli = { case: 'pli', value: { latitudeI: -461234567, longitudeI: 80000000, altitude: -5, speed: 3 } } as const;

// Only the fields named in the last column are compared. Some pairs mark a border: battery is 0
// with an empty status but null without one, and a user without a uid is named after the sender's
// number in hex. In the chat, `ANDROID-1|m|1` is split at its first bar alone, so the message id
// keeps the second. The four forms of CoT must end in the same XML.
test.each([
  ['its own number', fromRadio({ payloadVariant: { case: 'myInfo', value: { myNodeNum: 5 } } }), { nodeNum: 5 }],
  [
    'another radio without a fix',
    fromRadio({ payloadVariant: { case: 'nodeInfo', value: { num: 9, user: { longName: 'Ana' }, position: {} } } }),
    { kind: 'nodeInfo', nodeNum: 9, user: { longName: 'Ana' }, position: null },
  ],
  [
    'the end',
    fromRadio({ payloadVariant: { case: 'configCompleteId', value: 77 } }),
    { kind: 'configComplete', id: 77 },
  ],
  [
    'a text',
    packet(Portnums.PortNum.TEXT_MESSAGE_APP, text('Grüezi')),
    { kind: 'text', text: 'Grüezi', meta: { from: 0xdeadbeef, to: 0xffffffff, id: 7, channel: 0 } },
  ],
  [
    'a position',
    position({ altitude: -2 }),
    { position: { latitudeI: 461234567, longitudeI: -80000000, altitude: -2 } },
  ],
  ['a place at 0, 0', position({ latitudeI: 0, longitudeI: 0 }), { reason: 'position without a fix' }],
  ['half a place', position({ longitudeI: undefined }), { reason: 'position without a fix' }],
  [
    'a TAK user',
    tak({ contact: { callsign: 'Bo', deviceCallsign: 'ANDROID-1' }, status: {}, payloadVariant: pli }),
    { kind: 'takPli', pli: { ...pli.value, callsign: 'Bo', uid: 'ANDROID-1', battery: 0, team: 0 } },
  ],
  ['a TAK user without a uid', tak({ payloadVariant: pli }), { pli: { uid: '!deadbeef', battery: null } }],
  [
    'TAK chat',
    tak({
      contact: { deviceCallsign: 'ANDROID-1|m|1' },
      payloadVariant: { case: 'chat', value: { message: 'Hi', to: 'All Chat Rooms' } },
    }),
    { chat: { uid: 'ANDROID-1', messageId: 'm|1', message: 'Hi', to: 'All Chat Rooms' } },
  ],
  ['a packed TAK packet', tak({ isCompressed: true, payloadVariant: pli }), { reason: 'compressed TAKPacket' }],
  ['CoT with zlib', packet(Portnums.PortNum.ATAK_FORWARDER, zlibSync(text(event))), { xml: event }],
  ['CoT with gzip', packet(Portnums.PortNum.ATAK_FORWARDER, gzipSync(text(event))), { xml: event }],
  ['CoT with deflate', packet(Portnums.PortNum.ATAK_FORWARDER, deflateSync(text(event))), { xml: event }],
  ['CoT as it is', packet(Portnums.PortNum.ATAK_FORWARDER, text(event)), { xml: event }],
  [
    'what it cannot read',
    packet(1, text(''), { payloadVariant: { case: 'encrypted', value: text('?') } }),
    { reason: 'encrypted for another channel' },
  ],
])('a radio tells %s', (_what, bytes, told) => {
  expect(decodeFromRadio(bytes)).toMatchObject(told);
});

test('damaged messages say nothing', () => {
  const whole = packet(Portnums.PortNum.TEXT_MESSAGE_APP, text('Hello'));
  // The message is a single field behind its length, so a cut leaves that field shorter than it
  // claims. Length 0 is tried too; the whole message isn't.
  for (let length = 0; length < whole.length; length++) expect(decodeFromRadio(whole.subarray(0, length))).toBeNull();
  // 0x1a is 3 × 8 + 2: field 3, with bytes. The field 1 inside also has bytes, of length 0, where
  // a number is wanted. Reading that number throws, and the caller must get null, not the error.
  expect(decodeFromRadio(new Uint8Array([0x1a, 2, 0x0a, 0]))).toBeNull(); // a number that is a text
});

test('frames are found in a stream with text, false starts and cuts anywhere', () => {
  const frames = ['one', 'two'].map((words) => frameMeshPacket(packet(Portnums.PortNum.TEXT_MESSAGE_APP, text(words))));
  // The second 0x94 starts a believable header, but 2 × 256 + 1 is 513, one more than the longest
  // frame. The last 0x94 stands right before the real start of a frame and must not swallow it.
  const noise = [...text('DEBUG | boot'), 0x94, 0x94, 0xc3, 2, 1, 0x94];
  // Between the frames is one of length 0: it is consumed and yields no event.
  const stream = [...noise, ...frames[0], 0x94, 0xc3, 0, 0, ...text('ok\n'), ...frames[1]];
  // Single bytes cut headers and payloads at each possible place, and the full length brings both
  // frames in one call.
  for (const size of [1, 7, stream.length]) {
    // A new framer for each size, since it keeps the unfinished rest between calls.
    const framer = new MeshStreamFramer();
    const events = [];
    for (let at = 0; at < stream.length; at += size)
      events.push(...framer.feed(new Uint8Array(stream.slice(at, at + size))));
    expect(events).toMatchObject([{ text: 'one' }, { text: 'two' }]);
  }
});

test('radios understand what the app sends', () => {
  expect(toRadio(encodeWantConfig(77))).toEqual({ case: 'wantConfigId', value: 77 });
  expect(toRadio(encodeHeartbeat())).toMatchObject({ case: 'heartbeat' });
  expect(toRadio(encodeMeshPacket(72, text('x')))).toMatchObject({
    value: { to: 0xffffffff, payloadVariant: { value: { portnum: 72, payload: text('x') } } },
  });
  // This gives the bare TAK packet, without the ToRadio wrapping of the messages above. The uid
  // and message id travel joined by a bar, in the form that the reader takes apart.
  const chat = encodeTakChatPacket({ callsign: 'Ana', uid: 'QUARL.p1', messageId: 'ab', message: 'Hi' });
  expect(fromBinary(ATAK.TAKPacketSchema, chat)).toMatchObject({
    contact: { callsign: 'Ana', deviceCallsign: 'QUARL.p1|ab' },
    payloadVariant: { value: { message: 'Hi', to: 'All Chat Rooms' } },
  });
});

// Courses wrap round the circle: −10 becomes 350, and 359.6 rounds to 360, which is 0 again. What
// is no number is sent as 0.
test.each([
  [370, 10],
  [-10, 350],
  [359.6, 0],
  [Number.NaN, 0],
])('a course of %d° is sent as %d°', (course, sent) => {
  // Height and speed are both −3: a height below zero is kept, while the speed is sent as 0.
  const report = { callsign: 'Ana', uid: 'u', lat: -46.1234567, lon: 8, altitude: -3, speed: -3, course };
  expect(fromBinary(ATAK.TAKPacketSchema, encodeTakPli(report))).toMatchObject({
    group: { role: 1, team: 10 },
    payloadVariant: { value: { latitudeI: -461234567, longitudeI: 80000000, altitude: -3, speed: 0, course: sent } },
  });
});
