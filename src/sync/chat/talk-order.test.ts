/**
 * Three members talk to each other, lose the relay at any moment, and have clocks that are hours apart. Once all are back,
 * each has the whole talk in the order in which it was said, whoever has brought what first.
 */
import { expect, test, vi } from 'vitest';
import { beginWorld, cutLines, killPage, type Page, runInPage, seedsFor, world } from '../../testing/simulated-pages';
import type { ChatMessage } from '../links/chat-message';

/** Modules of its own, so that the members can run beside each other. */
async function loadApp() {
  vi.resetModules();
  const [session, events, message, history, sending, states, hooks] = await Promise.all([
    import('../session/team-session'),
    import('../links/team-events'),
    import('../links/chat-message'),
    import('./chat-history'),
    import('./send-chat'),
    import('../../core/module-state'),
    import('../../core/hook'),
  ]);
  hooks.keepConnections();
  return { ...session, ...events, ...message, ...history, ...sending, ...states };
}

const apps = [await loadApp(), await loadApp(), await loadApp()];
const clocks = [0, 4 * 60_000, -2 * 3_600_000]; // ms by which they run ahead

type Member = Page & { app: (typeof apps)[number] };

function open({ app }: Member): void {
  app.resetModuleState();
  app.teamEvents.chat.add((message) => app.rememberMessage(app.byOwnClock(message as ChatMessage)));
  void app.joinTeamSession({ name: 'Ann', code: 'TEAM000001', transport: 'lan', bridgeUrl: 'relay.local:8080' });
}

async function play(seed: number) {
  beginWorld(seed);
  const { random } = world;
  const page = { isOnline: true, isOpen: true, count: 0 };
  const members = apps.map((app, index) => ({ ...page, app, skew: clocks[index] }));
  for (const member of members) runInPage(member, 0, () => open(member));
  await vi.advanceTimersByTimeAsync(8000);
  const said: string[] = [];
  for (let step = 0; step < 25; step++) {
    await vi.advanceTimersByTimeAsync(11_000 + random(random(2) ? 5000 : 60_000));
    const member = members[random(members.length)];
    const kind = random(10);
    if (kind < 6) {
      runInPage(member, 0, () => {
        const message = member.app.createChatMessage('text', `text ${step}`);
        if (member.app.sendMessage(message)) said.push(message.content);
      });
    } else if (kind === 6) world.isRelayUp = !world.isRelayUp;
    else member.isOnline = !member.isOnline;
    cutLines();
  }
  world.isRelayUp = true;
  for (const member of members) member.isOnline = true;
  await vi.advanceTimersByTimeAsync(75_000);
  const heard = members.map(({ app }) => app.chatHistory().map(({ content }) => content));
  members.forEach(killPage);
  vi.clearAllTimers();
  return { said, heard };
}

const seeds = seedsFor(20);

test('all end with the same talk, in its order', { timeout: 60_000 + 1000 * seeds.length }, async () => {
  for (const seed of seeds) {
    const { said, heard } = await play(seed);
    expect(heard, `seed ${seed}`).toEqual([said, said, said]);
  }
});
