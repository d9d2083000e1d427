import { beforeEach, expect, test, vi } from 'vitest';
import type { LinkStatus } from './link-list';
import { createReconnectingSocket, reconnectDelayMs } from './reconnecting-socket';

class FakeSocket {
  readyState = 0;
  sent: string[] = [];
  close = vi.fn();
  onopen = () => {};
  onclose = () => {};
  onmessage = (_event: { data: unknown }) => {};
  send = (text: string) => void this.sent.push(text);
  open() {
    this.readyState = 1;
    this.onopen();
  }
}

let sockets: FakeSocket[];
let statuses: LinkStatus[];

beforeEach(() => {
  vi.useFakeTimers();
  sockets = [];
  statuses = [];
});

const makeLink = (options = {}) =>
  createReconnectingSocket({
    url: 'ws://relay',
    random: () => 1,
    onMessage: (data) => data !== 'from the relay',
    onStatus: (status) => statuses.push(status),
    connect: () => {
      sockets.push(new FakeSocket());
      return sockets.at(-1) as unknown as WebSocket;
    },
    ...options,
  });

test('waits double up to 30 s, for any number of failures', () => {
  const longest = [0, 1, 2, 3, 4, 5, 40, 2000].map((failures) => reconnectDelayMs(failures, { random: () => 1 }));
  expect(longest).toEqual([1000, 2000, 4000, 8000, 16_000, 30_000, 30_000, 30_000]);
  expect(reconnectDelayMs(5, { random: () => 0 })).toBe(15_000);
});

test('opens again after it was closed, and sends only while it is open', () => {
  const onOpen = vi.fn();
  const link = makeLink({ onOpen });
  link.start();
  expect(link.send('early')).toBe(false);
  sockets[0].open();
  expect(link.send('now')).toBe(true);
  sockets[0].onclose();
  expect(link.send('late')).toBe(false);
  vi.advanceTimersByTime(1000);
  sockets[1].open();
  expect(onOpen).toHaveBeenCalledTimes(2);
  expect(statuses).toEqual(['connecting', 'open', 'reconnecting', 'open']);
  expect(sockets[0].sent).toEqual(['now']);
});

test('a socket that never opens is given up after 10 s, and what it reports later changes nothing', () => {
  const link = makeLink();
  link.start();
  vi.advanceTimersByTime(10_000);
  expect(sockets[0].close).toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  sockets[0].open();
  sockets[0].onclose();
  expect(link.status()).toBe('reconnecting');
  expect(sockets).toHaveLength(2);
  link.stop();
  sockets[1].open();
  vi.advanceTimersByTime(60_000);
  expect([link.status(), sockets.length]).toEqual(['closed', 2]);
});

test('whoever hears of the first failure can stop it', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const connect = vi.fn(() => expect.fail('malformed address'));
  const link = makeLink({ connect, onStatus: (status: LinkStatus) => status === 'reconnecting' && link.stop() });
  link.start();
  vi.advanceTimersByTime(60_000);
  expect([link.status(), connect.mock.calls.length]).toEqual(['closed', 1]);
});

/** The sockets that are opened beside the link, to see whether anybody is there. */
function listenForProbes(): FakeSocket[] {
  const probes: FakeSocket[] = [];
  vi.stubGlobal(
    'WebSocket',
    class extends FakeSocket {
      constructor() {
        super();
        probes.push(this);
      }
    },
  );
  return probes;
}

test('a network that swallows everything is noticed, and what was said into it counts as heard by nobody', async () => {
  const probes = listenForProbes();
  const link = makeLink();
  const heard: string[] = [];
  const say = (text: string) => link.sendSurely(text, () => heard.push(text));
  link.start();
  sockets[0].open();
  say('here');
  sockets[0].onmessage({ data: 'said before' });
  expect(heard).toEqual([]);
  await vi.advanceTimersByTimeAsync(10_000);
  sockets[0].onmessage({ data: 'from the relay' });
  expect(heard).toEqual([]);
  sockets[0].onmessage({ data: 'hello' });
  say('found her');
  await vi.advanceTimersByTimeAsync(44_999);
  link.send('position'.repeat(30)); // is no reason to wait longer
  await vi.advanceTimersByTimeAsync(1);
  expect([link.status(), probes.length]).toEqual(['open', 1]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect([link.status(), probes.length]).toEqual(['reconnecting', 2]);
  await vi.advanceTimersByTimeAsync(1000);
  sockets[1].open();
  await vi.advanceTimersByTimeAsync(10_000);
  sockets[1].onmessage({ data: 'hello' });
  expect(heard).toEqual(['here']);
});

test('a quiet link stays while its address answers, and is asked less and less often', async () => {
  const probes = listenForProbes();
  const link = makeLink();
  link.start();
  sockets[0].open();
  const pauses = [];
  for (let seconds = 1; seconds < 1500; seconds++) {
    await vi.advanceTimersByTimeAsync(1000);
    if (!probes.length) continue;
    pauses.push(seconds);
    for (const probe of probes.splice(0)) probe.open();
  }
  expect(pauses).toEqual([45, 135, 315, 675, 1035, 1395]);
  expect(link.status()).toBe('open');
});

test('a slow line that is full of items has more time to answer', async () => {
  const probes = listenForProbes();
  const link = makeLink();
  link.start();
  sockets[0].open();
  for (let count = 0; count < 3000; count++) link.send('x'.repeat(500));
  await vi.advanceTimersByTimeAsync(45_000 + 50_000);
  probes[0].open();
  await vi.advanceTimersByTimeAsync(30_000);
  expect([link.status(), probes.length]).toEqual(['open', 1]);
});
