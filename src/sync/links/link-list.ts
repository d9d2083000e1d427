/**
 * The links between this device and its team: a session, a TAK server, a radio. Each registers here once, and is handed
 * what the team should have. Whoever has news for the team needs to know no link.
 */
import type { MapObject, ObjectId } from '../../objects/store/map-object';
import type { ChatMessage } from '../messages/chat-message';

export type LinkStatus = 'closed' | 'connecting' | 'reconnecting' | 'open';

/** Where this device is, and since when that is known. `heading` in degrees from north, when known. */
export type OwnPosition = { lat: number; lng: number; ts: number; heading?: number };

export type TeamLink = {
  isOpen(): boolean;
  /** Every 4 s while the position is known. */
  sendPosition?(position: OwnPosition): void;
  /** In its place while it isn't: who says nothing counts as silent. */
  sendSign?(): void;
  /** True when the link took it. */
  sendChat?(message: ChatMessage): boolean;
  /** The item itself, which may change again before its turn comes. */
  sendItem?(item: MapObject): void;
  sendDeletion?(id: ObjectId): void;
};

const links = new Set<TeamLink>();

/** For the modules of links, as they load. */
export function registerTeamLink(link: TeamLink): void {
  links.add(link);
}

export const openTeamLinks = (): TeamLink[] => [...links].filter((link) => link.isOpen());

/** Hands a message to all open links. False when none took it: it's for the sender to keep it then. */
export function sendTeamChat(message: ChatMessage): boolean {
  return openTeamLinks().filter((link) => link.sendChat?.(message)).length > 0;
}
