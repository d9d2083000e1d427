import { expect, test, vi } from 'vitest';
import { decodeBase64 } from '../../core/base64';
import frames from '../../testing/tak-frames.json'; // made with another program, from the published schemas
import { checkDetection } from './check-detection';
import { type CotDetection, type CotRecord, cotAffiliation } from './cot-record';
import { decodeCotFrame, decodeCotInput, isOwnCotEcho } from './decode';
import { parseTakProtobufFields } from './protobuf';
import { parseCotDetail, parseCotEventXml } from './read-event';
import { buildGeoChatXml } from './write-event';

const bytes = (text: string) => new TextEncoder().encode(text);
const now = Date.UTC(2026, 2, 1, 12, 1);

const inMesh = (payload: Uint8Array, version = 1) => new Uint8Array([0xbf, version, 0xbf, ...payload]);
function inStream(payload: Uint8Array, length = payload.length): Uint8Array {
  const groups = length > 127 ? [(length & 127) | 128, length >> 7] : [length];
  return new Uint8Array([0xbf, ...groups, ...payload]);
}

const event = (type: string, detail = '', point = 'lat="47" lon="11"') =>
  `<event uid="e" type="${type}" how="m-g" stale="soon"><point ${point}/><detail>${detail}</detail></event>`;
const decode = (text: string) => decodeCotInput(text, now) as CotDetection;

test.each<[name: Exclude<keyof typeof frames, 'control'>, expected: Partial<CotRecord>]>([
  [
    'person',
    {
      type: 'cot_detection',
      uid: 'ANDROID-1',
      callsign: 'Tom',
      endpoint: '192.168.1.5:4242:tcp',
      takv_platform: 'ATAK-CIV',
      course: 350.5,
      affiliation: 'friend',
      hae: 1200,
      cot_time: '2026-03-01T12:00:00Z',
      stale: '2026-03-01T12:05:00Z',
      ts: now,
    },
  ],
  ['area', { callsign: 'Sector 2', remarks: 'Steep "north" side', cot_type: 'u-d-f' }],
  [
    'chat',
    {
      type: 'cot_chat',
      uid: 'GeoChat.ANDROID-1.QUARL.p1.m1',
      from: 'Tom',
      room: 'Me',
      chat_id: 'QUARL.p1',
      sender_uid: 'ANDROID-1',
      text: 'Found a glove – it’s red',
    },
  ],
  ['deletion', { type: 'cot_delete', uid: 'marker-1' }],
])('the event %s reads the same in every form', (name, expected) => {
  const { xml, protobuf } = frames[name];
  const record = decodeCotInput(xml, now);
  expect(record).toMatchObject(expected);
  expect(decodeCotFrame(inMesh(bytes(xml), 0), now)).toEqual(record);
  for (const frame of [inMesh, inStream]) expect(decodeCotFrame(frame(decodeBase64(protobuf)), now)).toEqual(record);
});

test('a control message tells which versions the other side speaks', () => {
  const record = decodeCotFrame(inMesh(decodeBase64(frames.control.protobuf)), now);
  expect(record).toEqual({
    ...{ type: 'cot_control', minProtoVersion: 1, maxProtoVersion: 1, contactUid: 'ANDROID-1', ts: now },
  });
});

test('frames that are cut, empty or something else are dropped, and damaged protobuf says what is wrong', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const payload = decodeBase64(frames.person.protobuf);
  expect(decodeCotFrame(new Uint8Array([...inStream(payload), 1, 2, 3]), now)).toMatchObject({ uid: 'ANDROID-1' });
  const dropped = [
    [],
    [0xbf],
    [0xbf, 128, 128, 128, 128, 128, 128, 1],
    [1, 2, 3],
    inStream(payload, payload.length + 1),
  ];
  for (const frame of dropped) expect(decodeCotFrame(new Uint8Array(frame))).toBeNull();
  const texts = [
    '',
    ' ',
    'hello',
    '<event><point></event>',
    '<event/>',
    '{"type":"cot_delete"}',
    '{',
    '{"a":1}',
    'null',
  ];
  for (const text of [
    ...texts,
    event('a-f-G', '', 'lat="0" lon="0"'),
    event('a-f-G', '', 'lon="5"'),
    event('b-t-f'),
    event('t-x-d-d', '<link/>'),
  ]) {
    expect(decodeCotInput(text), text).toBeNull();
  }
  const faults: [number[], string][] = [
    [[0x08, 0x80], 'varint overruns buffer'],
    [[0x08, ...Array(11).fill(0xff)], 'varint too long'],
    [[0x09, 1], 'fixed64 overruns buffer'],
    [[0x0a, 5, 1], 'length-delimited field overruns buffer'],
    [[0x0d, 1], 'fixed32 overruns buffer'],
    [[0x0b], 'unsupported protobuf wire type 3'],
  ];
  for (const [field, message] of faults) {
    expect(() => parseTakProtobufFields(new Uint8Array(field))).toThrow(new RangeError(message));
  }
});

const sord = (schema: number, scores: string) =>
  `<sord schema="${schema}">${scores}<thresholds autoalert="0.9" review="x"/><media type="jpg" url="https://a/b"/></sord>`;

test.each<[detail: string, scores: Partial<CotDetection>]>([
  ['<remarks>Conf: 87% Thermal: 0.41</remarks>', { score: 0.87, thermal_score: 0.41, rgb_score: null, via: 'remarks' }],
  ['<remarks>ArcFace 0.73.</remarks>', { score: 0.73, rgb_score: 0.73 }],
  ['<remarks>hit 0.5 </remarks>', { score: 0.5 }],
  ['<remarks>Conf: 87</remarks>', { score: 1 }],
  ['', { score: 1, tier: null }],
  [
    sord(1, '<score type="Composite" value="0.8"/><score type="reid" value="0.6"/><score type="other" value="1"/>'),
    { score: 0.8, rgb_score: 0.6, via: 'sord', thresholds: { autoalert: 0.9, review: null } },
  ],
  [sord(2, '<score type="composite" value="0.7"/>'), { score: 0.7 }],
  [
    `<remarks>Conf: 50%</remarks>${sord(1, '')}`,
    { score: 0.5, via: 'remarks', media: { type: 'jpg', url: 'https://a/b', bytes: null } },
  ],
])('a detector that reports %s is this sure', (detail, scores) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(decode(event('a-u-G', detail))).toMatchObject(scores);
});

test('details are read with their oddities, and written back they read the same', () => {
  const detail =
    '<link uid="x" relation="none"/><link point="1,2,3"/><link point="x,2"/><color argb="0"/><track course="-90"/>' +
    '<contact callsign="Tom &amp; &#39;Jo&#39;"/><remarks>a &lt; b</remarks><shape><ellipse major="300" minor="500"/></shape>';
  const parsed = parseCotEventXml(event('u-d-f', detail));
  expect(parsed?.detailParsed).toMatchObject({
    callsign: "Tom & 'Jo'",
    remarks: 'a < b',
    course: 270,
    colorArgb: '0',
    shape: { points: [{ lat: 1, lon: 2 }], radius: 500, deleteTarget: 'x' },
  });
  expect(parseCotDetail(parsed?.xmlDetail ?? '')).toEqual(parsed?.detailParsed);
  expect(parseCotDetail('<archive on/>').shape.archived).toBe(true);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(parseCotDetail('<a>')).toEqual(parseCotDetail(''));
});

test('what hostile XML names can do is nothing', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(decode(event('a-f-G', '<__proto__ polluted="1"/>'))).toBeNull();
  expect(decode(event('a-f-G', `${'<a>'.repeat(20_000)}${'</a>'.repeat(20_000)}`))).toBeNull();
  expect(Object.hasOwn(Object.prototype, 'polluted')).toBe(false);
});

test('XML of devices with this app is recognised, and is not what they pass on from radios', () => {
  const own = [
    event('u-d-f').replace('"e"', '"QUARL.p1.obj.7"'),
    buildGeoChatXml({ senderUid: 'QUARL.p1', text: 'Hi' }),
  ];
  const others = [event('u-d-f'), 'uid="QUARL.', buildGeoChatXml({ senderUid: 'MESHTASTIC-!00000009', text: 'Hi' })];
  expect(own.every((text) => isOwnCotEcho(bytes(text)))).toBe(true);
  expect(others.some((text) => isOwnCotEcho(bytes(text)))).toBe(false);
});

test('of a record in JSON only the known fields are taken, and none that is off the earth', () => {
  const sent = { type: 'cot_detection', uid: 'x', lat: 1, lon: 2, callsign: { a: 1 }, marker: 'x', score: 0.5 };
  const shape = { points: [{ lat: 1, lon: 2 }, { lat: 100, lon: 2 }, null], radius: 'x' };
  expect(decodeCotInput(JSON.stringify(sent))).toEqual(sent);
  const { shape: checked, ...fields } = checkDetection({ ...sent, shape }) ?? {};
  expect(fields).toEqual({ type: 'cot_detection', uid: 'x', lat: 1, lon: 2, score: 0.5 });
  expect(checked).toMatchObject({ points: [{ lat: 1, lon: 2 }], radius: null });
  for (const place of [{ lat: 91 }, { lon: -181 }, { lat: '1' }, { uid: '' }]) {
    expect(checkDetection({ ...sent, ...place })).toBeNull();
  }
});

test('types tell whose side someone is on, and the name of the detector has one form', () => {
  expect(['a-f-G', 'a-h', 'a-n-S', 'a-u', 'a', 'b-f', 'a-constructor'].map(cotAffiliation)).toEqual([
    ...['friend', 'hostile', 'neutral', 'unknown', 'unknown', 'unknown', 'unknown'],
  ]);
  const uidOf = (uid: string) => decode(event('a-u-G').replace('"e"', `"${uid}"`)).uid;
  expect(['SORD.7', 'sord-7', 'sordid'].map(uidOf)).toEqual(['soRD.7', 'soRD-7', 'sordid']);
});
