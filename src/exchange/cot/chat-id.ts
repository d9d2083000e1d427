import { allChatRooms } from './cot-record';

/** The id of a chat message from TAK: the same on every device that hears it. */
export function takChatMessageId(uid: string): string {
  let [first, second] = [2_166_136_261, 16_777_619];
  for (let index = 0; index < uid.length; index++) {
    const code = uid.charCodeAt(index);
    first = Math.imul(first ^ code, 16_777_619);
    second = Math.imul(second ^ code, 1_540_483_477);
  }
  return `atak:${[first, second].map((hash) => (hash >>> 0).toString(16).padStart(8, '0')).join('')}`;
}

/** What a message of the team's chat is called on TAK links: the same on all, so that whoever hears it twice shows it once. */
export const geoChatId = (id: string): string => takChatMessageId(id).slice(5, 13);

/** Of the event that brings a message. */
export const geoChatUid = (senderUid: string, messageId: string, room = allChatRooms): string =>
  `GeoChat.${senderUid}.${room}.${messageId}`;
