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
