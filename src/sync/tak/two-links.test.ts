/**
 * A team has a session and the local TAK network, and loses either at any moment. Some are in both, others in one. Whatever
 * one link has taken, each text arrives once and with its time, and everybody is on the map of the others once.
 */
import { expect, test, vi } from 'vitest';
import { encodeBase64Now } from '../../core/base64';
import type { TakFrame, TakMeshPlugin, TakNetworkStatus } from '../../core/host-plugins';
import { beginWorld, cutLines, killPage, type Page, runInPage, seedsFor, world } from '../../testing/simulated-pages';
import type { ChatMessage } from '../links/chat-message';

/** Modules of its own, so that the members can run beside each other. */
async function loadApp() {
  // Each call gets fresh module instances, and the imports after it share them among themselves.
  // The calls have to run one after the other, since a reset in the middle of another load would
  // mix the members' state. The last two modules are loaded only for what they do on import.
  vi.resetModules();
  const [session, sending, events, history, chat, contacts, network, position, host, states, hooks] = await Promise.all(
    [
      import('../session/team-session'),
      import('../session/send-to-team'),
      import('../links/team-events'),
      import('../chat/chat-history'),
      import('../chat/send-chat'),
      import('./contacts'),
      import('./local-network'),
      import('../../location/position/gps-state'),
      import('../../core/host'),
      import('../../core/module-state'),
      import('../../core/hook'),
      import('./local-devices'),
      import('./receive-local'),
    ],
  );
  hooks.keepConnections();
  const app = { ...session, ...sending, ...events, ...history, ...chat, ...contacts };
  return { ...app, ...network, ...position, ...host, ...states };
}

const apps = [await loadApp(), await loadApp(), await loadApp(), await loadApp()];
/** Of each. */
const links = ['session nearby', 'session nearby', 'session', 'nearby'];

/**
 * `hear` and `tellStatus` are filled in when the app adds its listeners. They stay undefined for a
 * member that doesn't use the local network, and sending passes it over.
 */
type Member = Page & {
  app: (typeof apps)[number];
  hear?(frame: TakFrame): void;
  tellStatus?(status: TakNetworkStatus): void;
};

let isNetworkUp = true;

/** Of a phone. */
const takMesh = (member: Member, members: Member[]): Partial<TakMeshPlugin> => ({
  async addListener(event: 'frame' | 'status', listener: (message: never) => void) {
    Object.assign(member, event === 'frame' ? { hear: listener } : { tellStatus: listener });
    return { remove: async () => {} };
  },
  start: async () => ({}),
  async send({ text }) {
    // Only sending fails while the network is down; frames already on their way still arrive.
    if (!isNetworkUp) throw new Error('out of reach');
    const data = encodeBase64Now(new TextEncoder().encode(text));
    for (const other of members) {
      // A delay of its own for each receiver, so frames can overtake each other.
      if (other !== member && other.hear)
        runInPage(other, world.random(300), () => other.hear?.({ data, from: '192.168.1.5' }));
    }
  },
});

function turnNetwork(isUp: boolean, members: Member[]): void {
  isNetworkUp = isUp;
  for (const member of members) {
    // The flag turns at once, but each member hears of it later, and until then may send into a
    // dead network. The state is read when the callback runs, so a late one tells how things are
    // by then.
    runInPage(member, world.random(500), () => member.tellStatus?.({ state: isNetworkUp ? 'open' : 'reconnecting' }));
  }
}

function open(member: Member, members: Member[]): void {
  const { app } = member;
  // The modules live on from one seed to the next, so their state is reset before anything is set
  // up. The host has to be there before the local network starts, because it holds the plugin.
  app.resetModuleState();
  app.gps.ownPosition = { getLatLng: () => ({ lat: 46, lng: 8 }) } as unknown as typeof app.gps.ownPosition;
  app.setHost({ kind: 'android', takMesh: takMesh(member, members) as TakMeshPlugin });
  app.startSendingToTeam();
  app.teamEvents.chat.add((message) => app.rememberMessage(message as ChatMessage));
  const own = links[members.indexOf(member)];
  if (own.includes('nearby')) void app.startLocalTakNetwork();
  if (own.includes('session'))
    void app.joinTeamSession({ name: own, code: 'TEAM000001', transport: 'lan', bridgeUrl: 'relay.local:8080' });
}

/**
 * Cut to whole seconds, as the time in a CoT event has no milliseconds: the same text must compare
 * equal whichever link brought it.
 */
const textOf = ({ content, ts }: Pick<ChatMessage, 'content' | 'ts'>): string =>
  `${content} ${new Date(ts).toISOString().slice(0, -5)}`;

/** Returns what the members see, once both links have been back for a while, and what they should. */
async function play(seed: number) {
  beginWorld(seed);
  isNetworkUp = true;
  const { random } = world;
  const page = { skew: 0, isOnline: true, isOpen: true, count: 0 };
  const members = apps.map((app) => ({ ...page, app }) as Member);
  for (const member of members) runInPage(member, 0, () => open(member, members));
  await vi.advanceTimersByTimeAsync(8000);
  const said: { text: string; by: Member }[] = [];
  for (let step = 0; step < 14; step++) {
    // The inner draw picks short or long pauses, up to about 2 or 20 seconds: short ones hit links
    // that are still recovering, long ones let them settle.
    await vi.advanceTimersByTimeAsync(10 + random(random(2) ? 2000 : 20_000));
    const member = members[random(members.length)];
    // Of ten draws, 0 to 5 send a text, 6 and 7 switch the relay, 8 and 9 the local network.
    const kind = random(10);
    if (kind < 6) {
      runInPage(member, 0, () => {
        const message = member.app.createChatMessage('text', `text ${step}`);
        // A text counts as said only if it was taken; a refused one is expected nowhere.
        if (member.app.sendMessage(message)) said.push({ text: textOf(message), by: member });
      });
    } else if (kind < 8) world.isRelayUp = !world.isRelayUp;
    else turnNetwork(!isNetworkUp, members);
    cutLines();
  }
  world.isRelayUp = true;
  turnNetwork(true, members);
  await vi.advanceTimersByTimeAsync(75_000);
  // Session peers and TAK contacts are added up, so somebody met on both links and listed under
  // both would make the sum too high.
  const seen = members.map(({ app }) => ({
    texts: app.chatHistory().map(textOf).sort(),
    people: app.getSyncStatus().peers + app.listTakContacts().length,
  }));
  // Two members meet if they share a link. 'session' and 'nearby' alone do not, so members 2 and 3
  // each expect two people, and members 0 and 1 expect three.
  const meets = (index: number) => (other: Member) =>
    links[members.indexOf(other)].split(' ').some((link) => links[index].includes(link));
  const expected = members.map((_member, index) => ({
    texts: said.flatMap(({ text, by }) => (meets(index)(by) ? text : [])).sort(),
    people: members.filter(meets(index)).length - 1,
  }));
  members.forEach(killPage);
  vi.clearAllTimers();
  return { seen, expected };
}

const seeds = seedsFor(10);

test('what one link has taken reaches all, once', { timeout: 60_000 + 1000 * seeds.length }, async () => {
  for (const seed of seeds) {
    const { seen, expected } = await play(seed);
    // The seed is in the message because it determines the random steps, so a failing run can be
    // repeated.
    expect(seen, `seed ${seed}`).toEqual(expected);
  }
});
