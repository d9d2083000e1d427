/*
 * Checks the decoder from raw text to position, and the parsers beneath it directly. The helpers
 * build sentences with a matching checksum, so a test can break one thing at a time. A decoder
 * gathers what successive sentences tell, so in the tests of fixes the order of the pushes
 * matters: each expectation rests on the sentences before it.
 */
import { expect, test, vi } from 'vitest';
import { createNmeaDecoder } from './nmea-decoder';
import { nmeaChecksum, parseNmeaAngle, parseNmeaBody, parseNmeaDate, parseNmeaTime } from './nmea-sentences';

/**
 * Takes the part between `$` and `*`, over which the checksum is reckoned.
 */
const sentence = (body: string): string => `$${body}*${nmeaChecksum(body).toString(16).padStart(2, '0')}\r\n`;
/**
 * `rest` holds satellites, HDOP, height above sea level and the geoid's height. The altitude
 * expected below is the sum of the last two: 545.4 + 46.9 = 592.3.
 */
const gga = (quality: number, rest = '08,0.9,545.4,M,46.9,M,,') =>
  sentence(`GPGGA,123519,4807.038,N,01131.000,E,${quality},${rest}`);
/**
 * The status `A` stands for a valid fix and `V` for a warning. The speed is in knots: 22.4 ×
 * 0.5144 = 11.52 m/s.
 */
const rmc = (status: string, date = '230326') =>
  sentence(`GNRMC,123519.50,${status},4807.038,N,01131.000,E,022.4,084.4,${date},003.1,W`);

// The last two digits before the point belong to the minutes, so `807.5` is 8 + 7.5 / 60 = 8.125.
// Sixty minutes, more than 90° of latitude, a hemisphere of the other axis and a sign in the
// number all give null. The sign of the result comes from the hemisphere, in either case of
// letter.
test.each([
  ['4807.038', 'N', 'latitude', 48.1173],
  ['4807.038', 's', 'latitude', -48.1173],
  ['01131.000', 'E', 'longitude', 11.516667],
  ['807.5', 'N', 'latitude', 8.125],
  ['80.5', 'N', 'latitude', null],
  ['4860.000', 'N', 'latitude', null],
  ['9000.1', 'N', 'latitude', null],
  ['4807.038', 'E', 'latitude', null],
  ['-4807.038', 'N', 'latitude', null],
] as const)('the %s %s %s is %s', (text, hemisphere, axis, angle) => {
  const found = parseNmeaAngle(text, hemisphere, axis);
  if (angle === null) expect(found).toBeNull();
  else expect(found).toBeCloseTo(angle, 5);
});

// Years have two digits: 24 becomes 2024, but 80 becomes 1980. Second 60 is allowed for leap
// seconds, so 23:59:60.5 is 86,400.5 seconds after midnight, while hour 24 is refused.
test('dates and times exist on the calendar and the clock', () => {
  expect(parseNmeaDate('290224')).toEqual({ year: 2024, month: 2, day: 29 });
  expect(parseNmeaDate('010180')).toEqual({ year: 1980, month: 1, day: 1 });
  expect(parseNmeaDate('290223')).toBeNull();
  expect(parseNmeaTime('235960.5')).toBe(86_400.5);
  expect(parseNmeaTime('240000')).toBeNull();
});

// GGA tells a time but no date. The clock moves from 5000 to 9000 before the position is read,
// which proves that the sentence's arrival counts and not the reading.
test('a fix has the time of its arrival until the receiver has told the date', () => {
  vi.useFakeTimers({ now: 5000 });
  const decoder = createNmeaDecoder();
  decoder.push(gga(1));
  vi.setSystemTime(9000);
  expect(decoder.position()).toMatchObject({
    coords: { latitude: 48.1173, longitude: expect.closeTo(11.5167, 4), accuracy: null, altitude: 592.3 },
    timestamp: 5000,
    timestampSource: 'received',
    provider: 'external',
    nmea: { quality: 'gps', satellitesUsed: 8, hdop: 0.9, mslAltitude: 545.4, talker: 'GP' },
  });
  decoder.push(rmc('A'));
  expect(decoder.position()).toMatchObject({
    coords: { speed: expect.closeTo(11.52, 2), heading: 84.4 },
    timestamp: Date.UTC(2026, 2, 23, 12, 35, 19, 500),
    timestampSource: 'gnss',
  });
});

// One decoder goes through all the steps. The `A` after the `V` brings the fix back without a new
// GGA, so the position must outlast the withdrawal.
test('the receiver withdraws its fix, and stands by it again', () => {
  const decoder = createNmeaDecoder();
  const isFixed = (text: string): boolean => {
    decoder.push(text);
    return decoder.position() !== null;
  };
  expect(isFixed(gga(1))).toBe(true);
  expect(isFixed(rmc('V'))).toBe(false);
  expect(isFixed(rmc('A'))).toBe(true);
  expect(isFixed(gga(6))).toBe(false); // dead reckoning
  expect(isFixed(gga(4))).toBe(true);
});

test('an empty field keeps what an earlier sentence told, and half a position changes nothing', () => {
  const decoder = createNmeaDecoder();
  decoder.push(gga(1));
  // The longitude is missing, so the new latitude of 49° is dropped with it. The empty HDOP and
  // heights leave the earlier values in place.
  decoder.push(sentence('GPGGA,123520,4907.038,N,,,1,,,,M,,M,,'));
  expect(decoder.position()).toMatchObject({ coords: { latitude: 48.1173, altitude: 592.3 }, nmea: { hdop: 0.9 } });
});

test('sentences arrive in any pieces, among noise', () => {
  // Holds a sentence cut off by the start of the next, one whose degrees no longer match its
  // checksum, and a proprietary one. Just the first and the last GGA may come through.
  const text = `\0\xff$GPG${gga(1)}${gga(1).replace('48', '49')}\r\n$PGRME,15.0,M*1C\r\n${gga(1)}`;
  for (const length of [1, 7, 64, text.length]) {
    const decoder = createNmeaDecoder();
    // `[^]` also matches line ends, which `.` would leave out of the pieces.
    const pieces = text.match(new RegExp(`[^]{1,${length}}`, 'g')) ?? [];
    const sentences = pieces.flatMap((piece) => decoder.push(piece));
    expect(sentences.map(({ type }) => type)).toEqual(['GGA', 'GGA']);
  }
});

// 36.0 km/h is 10 m/s, so the speed comes from that field and not from the 5.5 knots. A checksum
// that isn't hexadecimal still discards the sentence.
test('without the need of a checksum, a wrong one still counts', () => {
  const decoder = createNmeaDecoder({ requireChecksum: false });
  expect(decoder.push('$GPVTG,054.7,T,034.4,M,005.5,N,036.0,K\n')).toMatchObject([{ course: 54.7, speed: 10 }]);
  expect(decoder.push('$GPVTG,054.7,T,034.4,M,005.5,N,036.0,K*zz\n')).toEqual([]);
});

test('text without line ends does not pile up', () => {
  const decoder = createNmeaDecoder();
  decoder.push('x'.repeat(2000));
  // The two add up to the 2000 characters pushed: what isn't kept is counted as dropped.
  expect([decoder.pendingBytes(), decoder.droppedBytes()]).toEqual([820, 1180]);
});

// GSV has four fields to a satellite. The second group lacks its number and the third breaks off
// after two fields, so one satellite remains, though 8 are in view.
test('satellites are read in whole groups', () => {
  expect(parseNmeaBody('GPGSV,2,1,08,01,40,083,46,,17,308,41,12,07')).toMatchObject({
    satellitesInView: 8,
    satellites: [{ number: '01', elevation: 40, azimuth: 83, signalToNoise: 46 }],
  });
  // GSA has twelve places for satellites. Empty ones are skipped in the list but still count as
  // places, or the three dilution values after them would be read from the wrong fields.
  expect(parseNmeaBody('GPGSA,A,3,04,05,,09,12,,,24,,,,,2.5,1.3,2.1')).toMatchObject({
    fixMode: '3d',
    satellites: ['04', '05', '09', '12', '24'],
    pdop: 2.5,
    hdop: 1.3,
    vdop: 2.1,
  });
});
