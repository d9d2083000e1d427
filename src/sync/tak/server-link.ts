/** The link to a TAK server, through a relay in front of it. Nothing is sent before the user connects it. */
import { markForTranslation } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOwnCotEcho } from '../../exchange/cot/decode';
import { getTakServerStatus } from '../links/link-hooks';
import { type OwnPosition, registerTeamLink } from '../links/link-list';
import { ownPosition } from '../session/send-to-team';
import { forgetUnheardContacts } from './contacts';
import { type CotCarrier, itemSenders, sendAllItemEvents } from './item-events';
import { isRecentPosition, ownChatXml, ownPositionXml } from './own-tak';
import { receiveCot } from './receive';
import { TakSocket } from './tak-socket';

/** After each opening a server sends all that it has. */
const replayTime = 10_000; // ms
const positionLife = 60; // seconds

const state = moduleState(() => ({
  openedAt: 0,
  socket: new TakSocket({
    failure: markForTranslation('TAK server connection failed'),
    loss: markForTranslation('The TAK server is out of reach. Its people and markers may be old until it is back.'),
    onOpen: greet,
    onFrame: receive,
  }),
}));

getTakServerStatus.connect(() => state.socket.status);

/** Resolves when it's open, and fails when the first attempt does. */
export const connectTakServer = (url: string): Promise<void> => state.socket.connect(url);

export function disconnectTakServer(): void {
  state.socket.close();
  forgetUnheardContacts();
}

const link: CotCarrier = { isOpen: () => state.socket.isOpen, sendCot: (event) => state.socket.send(event) };

function greet(): void {
  state.openedAt = Date.now();
  const position = ownPosition();
  if (position) sendTakServerSa(position);
  sendAllItemEvents(link);
}

function receive(frame: string | Uint8Array): void {
  const bytes = typeof frame === 'string' ? new TextEncoder().encode(frame) : frame;
  if (isOwnCotEcho(bytes)) return;
  receiveCot(bytes, 'tak', 'server', { source: 'server', isReplay: Date.now() - state.openedAt < replayTime });
}

function sendTakServerSa(position: OwnPosition): void {
  if (isRecentPosition(position)) link.sendCot(ownPositionXml(position, positionLife));
}

registerTeamLink({
  ...link,
  ...itemSenders,
  hearsCot: true,
  sendPosition: sendTakServerSa,
  sendChat: (message) => message.type === 'text' && state.socket.sendSurely(() => ownChatXml(message)),
});
