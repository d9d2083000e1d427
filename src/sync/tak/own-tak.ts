/** Who the user is for TAK devices. */
import { takChatMessageId } from '../../exchange/cot/chat-id';
import type { ChatMessage } from '../links/chat-message';
import type { OwnPosition } from '../links/link-list';
import { getOwnPeerId } from '../links/peer-id';
import { isNamed, teamSyncIdentity } from '../session/identity';
import { listSyncPeers } from '../session/peers';

export const ownTakUid = (): string => `QUARL.${getOwnPeerId()}`;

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

/** TAK events and radio packets can't say how old a position is: one that isn't current any more isn't repeated. */
export const isRecentPosition = ({ ts }: OwnPosition): boolean => Date.now() - ts < oldestPosition;

/** The same on all links, so that whoever hears a message twice shows it once. */
export const geoChatId = ({ id }: ChatMessage): string => takChatMessageId(id).slice(5, 13);

/** Whether it's from a member whom the session brings already. Of one who has fallen silent there, other links count. */
export const isInSession = (uid: string): boolean =>
  listSyncPeers().some(({ sender, frozen }) => !frozen && `${uid}.`.startsWith(`QUARL.${sender}.`));
