/** NMEA 0183: the lines of text that receivers send, and the five types of sentence that tell of a position. */

const fixQualities = [
  'invalid',
  'gps',
  'dgps',
  'pps',
  'rtk-fixed',
  'rtk-float',
  'estimated',
  'manual',
  'simulation',
] as const;
export type FixQuality = (typeof fixQualities)[number];

export const isTrustedFixQuality = (quality: FixQuality): boolean =>
  ['gps', 'dgps', 'pps', 'rtk-fixed', 'rtk-float'].includes(quality);

type NmeaReading = ReturnType<(typeof sentenceReaders)[keyof typeof sentenceReaders]>;
/** The talker names the satellite system, such as GP, or GN for several together. */
export type NmeaSentence = NmeaReading & { talker: string };

// Lines

/** The exclusive-or of all characters, each as a byte. */
export function nmeaChecksum(body: string): number {
  let sum = 0;
  for (let i = 0; i < body.length; i++) sum ^= body.charCodeAt(i) & 0xff;
  return sum;
}

/** Null for a line that is no sentence. */
export function parseNmeaFrame(line: string): { body: string; checksum: 'absent' | 'correct' | 'wrong' } | null {
  const text = line.trim();
  if (text.length < 2 || !/^[$!]/.test(text)) return null;
  const end = text.lastIndexOf('*');
  if (end < 0) return { body: text.slice(1), checksum: 'absent' };
  const body = text.slice(1, end);
  const digits = text.slice(end + 1);
  const isCorrect = /^[\da-f]{2}$/i.test(digits) && Number.parseInt(digits, 16) === nmeaChecksum(body);
  return { body, checksum: isCorrect ? 'correct' : 'wrong' };
}

/** Null for the types that nothing here needs, and for a maker's own, which begin with P. */
export function parseNmeaBody(body: string): NmeaSentence | null {
  const [address, ...fields] = body.split(',');
  const type = address.slice(2);
  if (address.startsWith('P') || !Object.hasOwn(sentenceReaders, type)) return null;
  return { talker: address.slice(0, 2), ...sentenceReaders[type as keyof typeof sentenceReaders](fields) };
}

// Fields: what can't be read is null

function parseNumber(text = ''): number | null {
  return /^[+-]?(\d+\.?\d*|\.\d+)$/.test(text.trim()) ? Number(text) : null;
}

/** Degrees and minutes written together: 4807.038 is 48° 7.038′. */
export function parseNmeaAngle(text = '', hemisphere = '', axis: 'latitude' | 'longitude'): number | null {
  const [, degrees, minutes] = text.match(/^(\d+)(\d\d(?:\.\d*)?)$/) ?? [];
  const [positive, negative, limit] = axis === 'latitude' ? ['N', 'S', 90] : ['E', 'W', 180];
  const side = hemisphere.toUpperCase();
  if (!degrees || Number(minutes) >= 60 || (side !== positive && side !== negative)) return null;
  const angle = Number(degrees) + Number(minutes) / 60;
  if (angle > limit) return null;
  return side === negative ? -angle : angle;
}

/** Seconds since midnight. A leap second is the 61st of its minute. */
export function parseNmeaTime(text = ''): number | null {
  const [, hours, minutes, seconds] = text.match(/^(\d\d)(\d\d)(\d\d(?:\.\d*)?)$/) ?? [];
  if (!hours || Number(hours) > 23 || Number(minutes) > 59 || Number(seconds) >= 61) return null;
  return Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
}

export type NmeaDate = { year: number; month: number; day: number };

export function parseNmeaDate(text = ''): NmeaDate | null {
  const [, day, month, shortYear] = text.match(/^(\d\d)(\d\d)(\d\d)$/)?.map(Number) ?? [];
  if (!day || !month) return null;
  const year = shortYear + (shortYear >= 80 ? 1900 : 2000);
  const date = new Date(Date.UTC(year, month - 1, day));
  return date.getUTCMonth() === month - 1 && date.getUTCDate() === day ? { year, month, day } : null;
}

/** Milliseconds since the epoch. */
export function nmeaTimestamp(date: NmeaDate | null, timeOfDay: number | null): number | null {
  if (!date || timeOfDay === null) return null;
  return Date.UTC(date.year, date.month - 1, date.day) + Math.round(timeOfDay * 1000);
}

/** From the four fields that begin at `first`. A position is read whole or not at all. */
function parsePosition(fields: string[], first: number): { latitude: number; longitude: number } | null {
  const latitude = parseNmeaAngle(fields[first], fields[first + 1], 'latitude');
  const longitude = parseNmeaAngle(fields[first + 2], fields[first + 3], 'longitude');
  return latitude === null || longitude === null ? null : { latitude, longitude };
}

// Sentences. `fields` begins after the address, so the standard's field 1 is fields[0].

const sentenceReaders = {
  /** The fix. */
  GGA(fields: string[]) {
    const mslAltitude = parseNumber(fields[8]);
    const geoidSeparation = parseNumber(fields[10]);
    return {
      type: 'GGA' as const,
      timeOfDay: parseNmeaTime(fields[0]),
      position: parsePosition(fields, 1),
      quality: fixQualities[parseNumber(fields[5]) ?? 0] ?? 'invalid',
      satellitesUsed: parseNumber(fields[6]),
      hdop: parseNumber(fields[7]),
      mslAltitude,
      geoidSeparation,
      /** Above the ellipsoid. */
      altitude: mslAltitude === null || geoidSeparation === null ? null : mslAltitude + geoidSeparation,
      /** Of the correction data, in seconds. */
      differentialAge: parseNumber(fields[12]),
    };
  },

  /** The least that navigation needs. */
  RMC(fields: string[]) {
    const speedKnots = parseNumber(fields[6]);
    return {
      type: 'RMC' as const,
      timeOfDay: parseNmeaTime(fields[0]),
      isValid: fields[1]?.toUpperCase() === 'A',
      position: parsePosition(fields, 2),
      speedKnots,
      speed: speedKnots === null ? null : (speedKnots * 1852) / 3600,
      course: parseNumber(fields[7]),
      date: parseNmeaDate(fields[8]),
      magneticVariation: parseNumber(fields[9]),
    };
  },

  /** The satellites in use, and how well they are spread over the sky. */
  GSA(fields: string[]) {
    return {
      type: 'GSA' as const,
      isAutomatic: fields[0] === 'A',
      fixMode: fixModes[fields[1]] ?? 'none',
      satellites: fields.slice(2, 14).filter(Boolean),
      pdop: parseNumber(fields[14]),
      hdop: parseNumber(fields[15]),
      vdop: parseNumber(fields[16]),
    };
  },

  /** The satellites in view, four to a sentence. */
  GSV(fields: string[]) {
    const satellites = [];
    for (let i = 3; i + 4 <= fields.length; i += 4) {
      if (!fields[i]) continue;
      const [elevation, azimuth, signalToNoise] = fields.slice(i + 1, i + 4).map(parseNumber);
      satellites.push({ number: fields[i], elevation, azimuth, signalToNoise });
    }
    return {
      type: 'GSV' as const,
      sentences: parseNumber(fields[0]),
      sentence: parseNumber(fields[1]),
      satellitesInView: parseNumber(fields[2]),
      satellites,
    };
  },

  /** The movement. */
  VTG(fields: string[]) {
    const speedKmh = parseNumber(fields[6]);
    return {
      type: 'VTG' as const,
      course: parseNumber(fields[0]),
      magneticCourse: parseNumber(fields[2]),
      speedKnots: parseNumber(fields[4]),
      speed: speedKmh === null ? null : speedKmh / 3.6,
    };
  },
};

const fixModes: Record<string, '2d' | '3d'> = { 2: '2d', 3: '3d' };
