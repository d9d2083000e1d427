/*
 * Sends whole maps through encoding, framing and reassembly, and then tries each stage on its own
 * with input at or past its limits. The round trip compares what arrives with what was sent, apart
 * from the values that the compact form is meant to change. The refusal cases match exact
 * messages, so each shows which check stopped the input.
 */
import { zlibSync } from 'fflate';
import { expect, test } from 'vitest';
import { base45Encode, decodeBase45 } from './base45';
import { validateMapPayload } from './compact-map';
import { createQrFrameAssembler, cutIntoFrames, decodeMapPayload, encodeMapQrFrames, parseQrFrame } from './map-frames';

const place = { lat: 46.5, lng: 7.9 };
const emptyMap = { objects: [], folders: [], opperiods: [], mapTitle: '', baseLayer: '', center: place, zoom: 12.3 };
const collect = (frames: string[]) => {
  const assembler = createQrFrameAssembler();
  for (const frame of frames) assembler.add(frame);
  return assembler.result();
};

test('a map arrives through its codes in any order, with the sizes of its shapes', async () => {
  const period = { name: 'Night', color: '#f97316', thickness: 3, opacity: 0.5, visible: true };
  const shapes = [
    { type: 'marker', name: 'Hütte 🏔', desc: 'Key: under the mat', color: '#ff0000', latlng: place, folderId: 7 },
    { type: 'track', color: '#123456', latlngs: [place, { lat: -46.51234, lng: -7.90001 }] },
    { type: 'line', latlngs: [place, { lat: 1, lng: 190 }] },
    { type: 'range', latlng: place, rings: 1, spacing: 2000 },
    { type: 'range', latlng: place, customRadii: [300, 700] },
    { type: 'circle', latlng: place, radius: 450 },
    { type: 'sector', latlng: place, b1: 350, b2: 370, outer: 900, inner: 0 },
  ];
  // Names that can't be compressed make it a series.
  const many = Array.from({ length: 150 }, () => ({ type: 'waypoint', name: crypto.randomUUID(), latlng: place }));
  // The item is spread last, so its own name wins over the empty default.
  const objects = [...shapes, ...many].map((item, id) => ({ id, name: '', visible: true, ...item }));
  const folders = [{ id: 7, name: 'Base', visible: true }];
  const periods = [1, 2].map((id) => ({ ...period, id }));
  const frames = await encodeMapQrFrames({ ...emptyMap, objects, folders, opperiods: periods, mapTitle: 'Plan' });
  // The steps below need a real series, with at least a second code to send out of turn.
  expect(frames.length).toBeGreaterThan(2);
  // These are the 45 characters of a QR code's alphanumeric mode. One other character would push
  // the code into a less dense mode.
  expect(frames.join('')).toMatch(/^[0-9A-Z $%*+\-./:]+$/);

  const stranger = await encodeMapQrFrames(emptyMap);
  // One part arrives early and twice, with another map's code and a foreign text in between, and
  // the full series then follows backwards.
  const map = await collect([frames[1], ...stranger, frames[1], 'https://example.org', ...frames.toReversed()]);
  // Fields that the sender left out arrive as empty texts, and a missing folder as null.
  const received = [...shapes, ...many].map((item) => ({ name: '', desc: '', color: '', folderId: null, ...item }));
  Object.assign(received[0], { folderId: 'qf0' });
  // Longitude 190 is sent wrapped: 190 − 360 = −170.
  Object.assign(received[2], { latlngs: [place, { lat: 1, lng: -170 }] });
  expect(map).toMatchObject({
    objects: received,
    folders: [{ id: 'qf0', name: 'Base' }],
    mapTitle: 'Plan',
    zoom: 12.3,
  });
  const ids = (map.opperiods as { id: string }[]).map(({ id }) => id);
  // The ids are made anew on arrival and can't be foretold, so the received ones are put into the
  // expected periods. The next line makes sure that they differ.
  expect(map.opperiods).toEqual(ids.map((id) => ({ ...period, id })));
  expect(new Set(ids).size).toBe(2);
});

test('a text is cut only when it is too long for one code', () => {
  const lengths = (length: number) =>
    cutIntoFrames('A'.repeat(length)).map((text) => parseQrFrame(text)?.payload.length);
  expect(lengths(3000)).toEqual([3000]);
  // Once a text is too long for one code, the parts are smaller than the single code's 3000: 1100
  // + 1100 + 801 = 3001.
  expect(lengths(3001)).toEqual([1100, 1100, 801]);
  // The counters in a frame have three digits, so 999 parts are the most that can be numbered.
  expect(lengths(999 * 1100)).toHaveLength(999);
  expect(() => lengths(999 * 1100 + 1)).toThrow('Map is too large to share by QR code');
});

// In turn: a part number above the total, a part number of zero, a lower-case id, a leading space,
// and numbers without padding.
test.each(['QM1:AB1C:002:001:X', 'QM1:AB1C:000:001:X', 'QM1:ab1c:001:001:X', ' QM1:AB1C:001:001:X', 'QM1:AB1C:1:1:X'])(
  '%s is no part of a map',
  (text) => expect(parseQrFrame(text)).toBeUndefined(),
);

test('base45 is that of the standard', () => {
  // Seven bytes cover both cases: three pairs give nine characters, and the odd last byte gives
  // two more.
  const text = new TextEncoder().encode('Hello!!');
  expect(base45Encode(text)).toBe('%69 VD92EX0');
  expect(decodeBase45('%69 VD92EX0')).toEqual(text);
});

/**
 * Packs any text as a payload is packed, so that the last three cases get past base45 and
 * decompression to the checks behind them. The blanks shrink to a short code and exceed the limit
 * only when unpacked.
 */
const pack = (text: string) => base45Encode(zlibSync(new TextEncoder().encode(text)));
test.each([
  ['AAa', 'QR payload contains a character outside base45'],
  [':::', 'QR payload is not valid base45'],
  ['::', 'QR payload is not valid base45'],
  ['BB8A', 'QR payload has a trailing partial base45 group'],
  [pack(' '.repeat(1_500_001)), 'Map payload is too large'],
  [pack('null'), 'Not a valid map payload'],
  [pack('{"k":[0]}'), 'Map contains an invalid coordinate'],
])('a code that holds no map is refused (%#)', async (text, message) => {
  await expect(decodeMapPayload(text)).rejects.toThrow(message);
});

// The first two cases are one above the limit of 2000, and the last is one degree past the date
// line.
test.each([
  [{ objects: Array(2001).fill({ latlng: place }) }, 'Too many objects (2001)'],
  [{ objects: [{ latlng: place, name: 'x'.repeat(2001) }] }, 'Object name is too long'],
  [{ objects: [{ latlng: { lat: null, lng: 7 } }] }, 'Map contains an invalid coordinate'],
  [{ objects: [{ latlngs: [place, { lat: 46, lng: 181 }] }] }, 'Map contains an invalid coordinate'],
])('a map beyond the limits is refused, here and there (%#)', (payload, message) => {
  expect(() => validateMapPayload(payload)).toThrow(message);
});
