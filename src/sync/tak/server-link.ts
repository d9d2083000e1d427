/** The link to a TAK server, through a relay in front of it. Nothing is sent before the user connects it. */
import { markForTranslation } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOwnCotEcho } from '../../exchange/cot/decode';
import { itemFeed } from '../../objects/store/item-feed';
import { getTakServerStatus } from '../links/link-hooks';
import { registerTeamLink, type TeamLink } from '../links/link-list';
import { forgetPlace } from '../links/outbox';
import { forgetUnheardContacts } from './contacts';
import { type CotCarrier, itemSenders, sendItemEvents } from './item-events';
import { ownChatXml, ownPositionXml } from './own-tak';
import { receiveCot } from './receive';
import { TakSocket } from './tak-socket';

/** After each opening a server sends all that it has. */
const replayTime = 10_000; // ms
const positionLife = 60; // seconds

const state = moduleState(() => ({
  address: '',
  openedAt: 0,
  socket: new TakSocket({
    failure: markForTranslation('TAK server connection failed'),
    loss: markForTranslation('The TAK server is out of reach. Its people and markers may be old until it is back.'),
    onOpen: () => Object.assign(state, { openedAt: Date.now() }),
    onFrame: receive,
  }),
}));

getTakServerStatus.connect(() => state.socket.status);

/** Resolves when it's open, and fails when the first attempt does. */
export function connectTakServer(url: string): Promise<void> {
  state.address = url;
  return state.socket.connect(url);
}

export function disconnectTakServer(): void {
  state.socket.close();
  forgetPlace(state.address);
  forgetUnheardContacts();
}

const link: TeamLink & CotCarrier = {
  status: () => state.socket.status,
  place: () => state.address,
  hearsCot: true,
  ...itemSenders,
  sendPosition: (position) => void state.socket.send(ownPositionXml(position, positionLife)),
  sendChat: (message, onHeard) => state.socket.sendSurely(ownChatXml(message), onHeard),
  sendCot: (event, onHeard) => (onHeard ? state.socket.sendSurely(event, onHeard) : state.socket.send(event)),
};

registerTeamLink(link);

/** Each member's copy of an item is another one for TAK devices: what others change is old in that of this device. */
itemFeed.add(({ changed, from, isOwn }) => {
  if (from !== 'here' && !isOwn && state.socket.isOpen) sendItemEvents(link, changed);
});

function receive(frame: string | Uint8Array): void {
  const bytes = typeof frame === 'string' ? new TextEncoder().encode(frame) : frame;
  if (isOwnCotEcho(bytes)) return;
  receiveCot(bytes, 'tak', 'server', { source: 'server', isReplay: Date.now() - state.openedAt < replayTime });
}
