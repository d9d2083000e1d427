/** CoT from a serial line: a stream of XML without frames, where noise and half events are normal. */
import { allChatRooms, type CotChat, type CotDetection } from './cot-record';
import { attributeOf, findChild, readXml, type XmlElement } from './xml-tree';

/** The decoder keeps a character that is split between two chunks. */
export type CotStream = { text: string; decoder: TextDecoder };

export const createCotStream = (): CotStream => ({ text: '', decoder: new TextDecoder() });

const longestText = 256_000;
const keptText = 128_000;
const longestNoise = 4096;
const keptNoise = 1024;
const ending = '</event>';

/** Gives the events that are complete with this chunk. */
export function splitCotXmlStream(stream: CotStream, chunk: Uint8Array): string[] {
  stream.text += stream.decoder.decode(chunk, { stream: true });
  if (stream.text.length > longestText) stream.text = stream.text.slice(-keptText);
  const events: string[] = [];
  for (;;) {
    const start = stream.text.indexOf('<event');
    if (start < 0) {
      if (stream.text.length > longestNoise) stream.text = stream.text.slice(-keptNoise);
      return events;
    }
    const end = stream.text.indexOf(ending, start);
    if (end < 0) {
      stream.text = stream.text.slice(start);
      return events;
    }
    events.push(stream.text.slice(start, end + ending.length));
    stream.text = stream.text.slice(end + ending.length);
  }
}

/** A number behind one of the words; percentages become parts of one. */
function shareAfter(words: string, text: string): number | null {
  const number = Number.parseFloat(new RegExp(`(?:${words})[:\\s]+([\\d.]+)`, 'i').exec(text)?.[1] ?? '');
  if (!Number.isFinite(number)) return null;
  return number > 1 ? number / 100 : number;
}

export type SerialCot = { chat: CotChat } | { detection: CotDetection };

export function parseSerialCotEvent(text: string, now = Date.now()): SerialCot | null {
  try {
    const event = findChild(readXml(text), 'event');
    return event ? readSerialEvent(event, now) : null;
  } catch {
    return null; // noise on the line
  }
}

function readSerialEvent(event: XmlElement, ts: number): SerialCot | null {
  const [point, detail] = ['point', 'detail'].map((name) => findChild(event, name));
  const [lat, lon] = ['lat', 'lon'].map((name) => Number.parseFloat(attributeOf(point, name) ?? ''));
  const uid = attributeOf(event, 'uid') || `cot-${ts}`;
  const type = attributeOf(event, 'type') ?? '';
  const callsign = attributeOf(findChild(detail, 'contact'), 'callsign');
  const remarks = findChild(detail, 'remarks')?.text ?? '';
  const chat = findChild(detail, '__chat');
  if (chat || type.startsWith('b-t-f')) {
    const from = attributeOf(chat, 'senderCallsign') || callsign || 'ATAK';
    const room = attributeOf(chat, 'chatroom') || allChatRooms;
    return { chat: { type: 'cot_chat', uid, from, room, chat_id: '', sender_uid: '', text: remarks, ts } };
  }
  if (!Number.isFinite(lat) || !Number.isFinite(lon) || (lat === 0 && lon === 0)) return null;
  const rgb_score = shareAfter('ArcFace', remarks);
  return {
    detection: {
      type: 'cot_detection',
      uid,
      lat,
      lon,
      callsign: callsign || uid,
      remarks,
      score: rgb_score ?? shareAfter('Confidence|Conf', remarks) ?? 1,
      thermal_score: shareAfter('Thermal', remarks),
      rgb_score,
      cot_type: type,
      cot_time: attributeOf(event, 'time') ?? '',
      stale: attributeOf(event, 'stale') ?? '',
      ts,
    },
  };
}
