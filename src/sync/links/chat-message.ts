/** One message of the team's chat, as it is sent, received and stored. */
export type ChatMessage = {
  id: string;
  type: 'text' | 'audio';
  /** The text, or the recording in base64. */
  content: string;
  mimeType: string;
  name: string;
  role: string;
  /** The sender's peer id. */
  from: string;
  /** `atak` from a TAK link, `lora` from a radio, empty from the session. */
  via: string;
  color: string;
  /** Seconds of a voice note. */
  duration: number;
  /** Milliseconds. */
  ts: number;
};

const lateAfter = 300_000; // ms

/** Radios, and links that were away, bring what was said long before: whoever tells of it also says when that was. */
export const isLateMessage = ({ ts }: Pick<ChatMessage, 'ts'>): boolean => Date.now() - ts > lateAfter;
