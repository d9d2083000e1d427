/** Who the user is for TAK devices. */
import { geoChatId } from '../../exchange/cot/chat-id';
import { buildCotPositionXml, buildGeoChatXml } from '../../exchange/cot/write-event';
import type { ChatMessage } from '../links/chat-message';
import type { OwnPosition } from '../links/link-list';
import { getOwnPeerId } from '../links/peer-id';
import { isNamed, teamSyncIdentity } from '../session/identity';
import { listSyncPeers } from '../session/peers';

const takUidOf = (peerId: string): string => `QUARL.${peerId}`;
export const ownTakUid = (): string => takUidOf(getOwnPeerId());

/** Without a call sign the others see the app's name. */
export function ownTakFields(): { uid: string; callsign: string; team: string; role: string } {
  const { name, team, role } = teamSyncIdentity;
  return {
    uid: ownTakUid(),
    callsign: isNamed(name) ? name : 'QUARL',
    team: team || 'Cyan',
    role: role && role !== 'Member' ? role : 'Team Member',
  };
}

const oldestPosition = 600_000; // ms

/** Radio packets can't say how old a position is, and bridges and plugins may not: one of long ago isn't repeated there. */
export const isRecentPosition = ({ ts }: OwnPosition): boolean => Date.now() - ts < oldestPosition;

/** An event for TAK devices. It has the time of the position and lives on from now: who stands still gets no new one. */
export function ownPositionXml({ lat, lng, ts }: OwnPosition, life: number, more: object = {}): string {
  const age = Math.max(0, Date.now() - ts) / 1000;
  return buildCotPositionXml({ ...ownTakFields(), ...more, lat, lon: lng, staleSeconds: life + age }, ts);
}

/** A message of the user for TAK devices. */
export function ownChatXml(message: ChatMessage, to?: { uid: string; callsign: string }): string {
  const { callsign } = ownTakFields();
  const { from, content: text, ts } = message;
  const senderUid = takUidOf(from); // it can be from another tab
  return buildGeoChatXml({ senderUid, callsign, text, messageId: geoChatId(message.id), to }, ts);
}

/** Whether it's from a member of the session, silent or not: their items come there. */
export const isMember = (uid: string, { isHeard = false } = {}): boolean =>
  uid.startsWith('QUARL.') &&
  listSyncPeers().some(({ sender, frozen }) => !(isHeard && frozen) && `${uid}.`.startsWith(`QUARL.${sender}.`));

/** Whether the session brings their position. Of one who has fallen silent there, other links count. */
export const isInSession = (uid: string): boolean => isMember(uid, { isHeard: true });
