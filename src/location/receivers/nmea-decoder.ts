/** Turns a receiver's stream of text into positions. What one sentence leaves out, an earlier one has told. */
import type { PositionFix } from '../position/fixes';
import {
  type FixQuality,
  isTrustedFixQuality,
  type NmeaDate,
  type NmeaSentence,
  nmeaTimestamp,
  parseNmeaBody,
  parseNmeaFrame,
} from './nmea-sentences';

/** Ten times the longest sentence. What is longer without a line end is noise. */
const longestPending = 820;

const initialState = () => ({
  position: null as { latitude: number; longitude: number } | null,
  /** When the position came, on the decoder's clock. */
  positionAt: 0,
  /** Above the ellipsoid, and above the sea. */
  altitude: null as number | null,
  mslAltitude: null as number | null,
  speed: null as number | null,
  course: null as number | null,
  quality: 'invalid' as FixQuality,
  /** Null until the first GGA or RMC. */
  ggaTrusted: null as boolean | null,
  rmcValid: null as boolean | null,
  fixMode: 'none' as 'none' | '2d' | '3d',
  hdop: null as number | null,
  pdop: null as number | null,
  vdop: null as number | null,
  satellitesUsed: null as number | null,
  satellitesInView: null as number | null,
  timeOfDay: null as number | null,
  talker: null as string | null,
  date: null as NmeaDate | null,
});
type NmeaState = ReturnType<typeof initialState>;

export function createNmeaDecoder({ requireChecksum = true, now = Date.now } = {}) {
  let state = initialState();
  let pending = '';
  let dropped = 0;

  function decodeLine(line: string): NmeaSentence | null {
    const start = Math.max(0, line.lastIndexOf('$')); // some receivers send binary messages in between
    const frame = parseNmeaFrame(line.slice(start));
    if (!frame || frame.checksum === 'wrong' || (requireChecksum && frame.checksum === 'absent')) return null;
    return parseNmeaBody(frame.body);
  }

  return {
    /** Takes the stream in pieces of any length, and returns the sentences that this one completes. */
    push(text: string): NmeaSentence[] {
      const lines = (pending + text).split(/[\r\n]/);
      pending = lines.pop() ?? '';
      dropped += Math.max(0, pending.length - longestPending);
      pending = pending.slice(-longestPending);
      const sentences = lines.map(decodeLine).filter((sentence) => sentence !== null);
      for (const sentence of sentences) state = { ...state, ...news(sentence, now()) };
      return sentences;
    },
    /** The fix, while the receiver stands by it. */
    position: (): PositionFix | null => toFix(state),
    state: (): NmeaState => ({ ...state }),
    droppedBytes: (): number => dropped,
    pendingBytes: (): number => pending.length,
    reset(): void {
      state = initialState();
      pending = '';
      dropped = 0;
    },
  };
}

/** What the sentence changes: an empty field changes nothing. */
function news(sentence: NmeaSentence, now: number): Partial<NmeaState> {
  const { talker } = sentence;
  switch (sentence.type) {
    case 'GGA': {
      const { quality, timeOfDay, position, altitude, mslAltitude, hdop, satellitesUsed } = sentence;
      const told = onlyKnown({ talker, timeOfDay, position, altitude, mslAltitude, hdop, satellitesUsed });
      return { ...told, ...(position && { positionAt: now }), quality, ggaTrusted: isTrustedFixQuality(quality) };
    }
    case 'RMC': {
      const { isValid, timeOfDay, position, speed, course, date } = sentence;
      const told = onlyKnown({ talker, timeOfDay, position, speed, course, date });
      return { ...told, ...(position && { positionAt: now }), rmcValid: isValid };
    }
    case 'GSA': {
      const { fixMode, pdop, hdop, vdop } = sentence;
      return onlyKnown({ talker, fixMode, pdop, hdop, vdop });
    }
    case 'GSV':
      return onlyKnown({ talker, satellitesInView: sentence.satellitesInView });
    case 'VTG':
      return onlyKnown({ talker, speed: sentence.speed, course: sentence.course });
  }
}

const onlyKnown = (fields: Partial<NmeaState>): Partial<NmeaState> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== null));

function toFix(state: NmeaState): PositionFix | null {
  const { position, ggaTrusted, rmcValid } = state;
  if (!position || (position.latitude === 0 && position.longitude === 0)) return null;
  if (ggaTrusted === false || rmcValid === false || !(ggaTrusted || rmcValid)) return null;
  const timestamp = nmeaTimestamp(state.date, state.timeOfDay);
  const { quality, fixMode, hdop, pdop, vdop, satellitesUsed, satellitesInView, talker, mslAltitude } = state;
  return {
    coords: {
      ...position,
      accuracy: null,
      altitude: state.altitude,
      altitudeAccuracy: null,
      heading: state.course,
      speed: state.speed,
    },
    timestamp: timestamp ?? state.positionAt,
    timestampSource: timestamp === null ? 'received' : 'gnss',
    provider: 'external',
    nmea: { quality, fixMode, hdop, pdop, vdop, satellitesUsed, satellitesInView, talker, mslAltitude },
  };
}
