import { isRecord } from '../../core/is-record';
import { readId, readNumber, textLike, textUpTo } from '../../objects/store/field-readers';
import type { ChatMessage } from '../links/chat-message';
import { readSyncColor } from '../session/identity';

const longestRecording = 8_000_000; // characters of base64
const longestDuration = 86_400; // seconds
const latestTime = 8.64e15; // ms: no date is later, and one such message would keep the whole chat from being drawn

const readText = textUpTo(4000);
const readName = textUpTo(48);
const readRole = textUpTo(32);
const readSender = textUpTo(64);
const readLink = textUpTo(16);
const readAudioType = textLike(/^audio\/[A-Za-z0-9.+-]{1,32}$/);

/** Nobody keeps a text for longer than a day. */
function readAge(value: unknown): number | undefined {
  const age = readNumber(value);
  return age === null ? undefined : Math.min(Math.max(age, 0), 86_400_000);
}

const isRecording = (content: unknown): content is string =>
  typeof content === 'string' && content.length <= longestRecording && /^[A-Za-z0-9+/=\s]*$/.test(content);

/** Makes a message of what a stranger sent. Null when it isn't one. */
export function sanitizeChatMessage(value: unknown): ChatMessage | null {
  if (!isRecord(value)) return null;
  const raw = value as Record<keyof ChatMessage, unknown>;
  const id = readId(raw.id);
  const type = raw.type === 'audio' ? 'audio' : 'text';
  const content = type === 'text' ? readText(raw.content) : raw.content;
  if (!id || !isRecording(type === 'text' ? '' : content)) return null;
  const ts = readNumber(raw.ts) ?? 0;
  return {
    id,
    type,
    content: content as string,
    mimeType: readAudioType(raw.mimeType) ?? 'audio/webm',
    name: readName(raw.name) || 'Unknown',
    role: readRole(raw.role),
    from: readSender(raw.from),
    via: readLink(raw.via),
    color: readSyncColor(raw.color) ?? '#f97316',
    duration: Math.min(Math.max(readNumber(raw.duration) ?? 0, 0), longestDuration),
    ts: ts > 0 && ts <= latestTime ? ts : Date.now(),
    age: readAge(raw.age),
  };
}
