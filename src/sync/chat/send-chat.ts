/** The user's own messages. One that no link takes stays with the user. */
import { makeRandomId } from '../../core/random-id';
import type { ChatMessage } from '../links/chat-message';
import { openTeamLinks } from '../links/link-list';
import { sendTeamChat } from '../links/outbox';
import { getOwnPeerId } from '../links/peer-id';
import { isNamed, normalizeSyncColor, teamSyncIdentity } from '../session/identity';
import { isTeamSyncConnected } from '../session/team-session';
import { rememberMessage } from './chat-history';

export const canChat = (): boolean => isTeamSyncConnected() || openTeamLinks().some((link) => link.sendChat);

export function createChatMessage(
  type: ChatMessage['type'],
  content: string,
  { mimeType = 'audio/webm', duration = 0 }: Partial<ChatMessage> = {},
): ChatMessage {
  const { name, role, color } = teamSyncIdentity;
  return {
    id: `cm-${makeRandomId()}`,
    type,
    content,
    mimeType,
    name: isNamed(name) ? name : 'Me',
    role,
    from: getOwnPeerId(),
    via: '',
    color: normalizeSyncColor(color),
    duration,
    ts: Date.now(),
  };
}

/** True when a link took it. */
export function sendMessage(message: ChatMessage): boolean {
  if (!sendTeamChat(message)) return false;
  rememberMessage({ ...message, _mine: true });
  return true;
}
