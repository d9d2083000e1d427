/** The link to a TAK server, through a relay in front of it. Nothing is sent before the user connects it. */
import { attempt } from '../../core/error-log';
import { markForTranslation } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { kvStore } from '../../core/storage/key-value-store';
import { wait } from '../../core/timing';
import { isOwnCotEcho } from '../../exchange/cot/decode';
import { itemFeed } from '../../objects/store/item-feed';
import { itemTombstones } from '../../objects/store/tombstones';
import { getTakServerStatus } from '../links/link-hooks';
import { type OwnPosition, registerTeamLink } from '../links/link-list';
import { ownPosition } from '../session/send-to-team';
import { forgetUnheardContacts } from './contacts';
import { type CotCarrier, itemSenders, sendAllItemEvents, sendItemEvents } from './item-events';
import { ownChatXml, ownPositionXml } from './own-tak';
import { receiveCot } from './receive';
import { TakSocket } from './tak-socket';

/** After each opening a server sends all that it has. */
const replayTime = 10_000; // ms
/** What is sent within this time can be lost with the link. */
const settlingTime = 120_000; // ms
const positionLife = 60; // seconds

const state = moduleState(() => ({
  address: '',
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
export function connectTakServer(url: string): Promise<void> {
  state.address = url;
  return state.socket.connect(url);
}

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
  void attempt('tak-deletions', sendMissedDeletions);
}

/**
 * TAK devices keep a marker for a year. So they hear of what has been deleted since this device last greeted the server. At
 * the first time that is nothing: they may have kept older items on purpose.
 */
async function sendMissedDeletions(): Promise<void> {
  const { address, openedAt } = state;
  const key = `quarlith_tak_deletions:${address}`;
  const deletions = itemTombstones.entries();
  const told = await kvStore.getItem<typeof deletions>(key);
  if (told) {
    const known = new Map(told);
    const missed = deletions.flatMap(([id, time]) => (known.get(id) === time ? [] : { id }));
    sendItemEvents(link, missed, true);
    await wait(settlingTime);
    if (openedAt !== state.openedAt || !link.isOpen()) return;
  }
  await kvStore.setItem(key, deletions);
}

/** Each member's copy of an item is another one for TAK devices: what others change is old in that of this device. */
itemFeed.add(({ changed, from, isOwn }) => {
  if (from !== 'here' && !isOwn && link.isOpen()) sendItemEvents(link, changed);
});

function receive(frame: string | Uint8Array): void {
  const bytes = typeof frame === 'string' ? new TextEncoder().encode(frame) : frame;
  if (isOwnCotEcho(bytes)) return;
  receiveCot(bytes, 'tak', 'server', { source: 'server', isReplay: Date.now() - state.openedAt < replayTime });
}

function sendTakServerSa(position: OwnPosition): void {
  link.sendCot(ownPositionXml(position, positionLife));
}

registerTeamLink({
  ...link,
  ...itemSenders,
  hearsCot: true,
  sendPosition: sendTakServerSa,
  sendChat: (message) => message.type === 'text' && state.socket.sendSurely(() => ownChatXml(message)),
});
