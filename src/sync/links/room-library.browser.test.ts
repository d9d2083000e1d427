import { expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { enterRoom, openSignalling, renewSignalling } from './room-library';

/** Without a network, browsers take minutes to close one. */
class SocketThatNeverCloses {
  static OPEN = 1;
  readyState = 1;
  onopen = (): void => {};
  send = (): void => {};
  readonly url: string;

  constructor(url: string) {
    this.url = url;
    queueMicrotask(() => this.onopen());
  }

  close(): void {
    this.readyState = 2;
  }
}

test('signalling servers that no longer answer are connected anew at once', async () => {
  vi.stubGlobal('WebSocket', SocketThatNeverCloses);
  const room = enterRoom('TEAM', { onJoin() {}, onLeave() {}, onMessage() {} });
  expect(openSignalling()).toEqual(services.signalling);
  vi.spyOn(Math, 'random').mockReturnValue(0); // the library waits a random time
  renewSignalling();
  expect(openSignalling()).toEqual([]);
  await vi.waitFor(() => expect(openSignalling()).toEqual(services.signalling));
  await room.leave();
});
