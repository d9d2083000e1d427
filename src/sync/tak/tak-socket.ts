/** A WebSocket that carries CoT. The first attempt tells whether anybody is there; after that it never gives up. */
import { translateText } from '../../core/i18n/translation';
import { showToast } from '../../ui/toasts';
import type { LinkStatus } from '../links/link-list';
import { OvertakenError } from '../links/link-list';
import { createReconnectingSocket, type ReconnectingSocket } from '../links/reconnecting-socket';
import { teamEvents } from '../links/team-events';

type Options = {
  /** Why a first attempt failed. */
  failure: string;
  /** What the user is told when an open link is lost, in English. */
  loss: string;
  /** At every opening. */
  onOpen(): void;
  onFrame(frame: string | Uint8Array<ArrayBuffer>): void;
};

function openSocket(url: string): WebSocket {
  const socket = new WebSocket(url);
  socket.binaryType = 'arraybuffer';
  return socket;
}

export class TakSocket {
  #link: ReconnectingSocket | null = null;
  #overtake = (): void => {};
  readonly #options: Options;

  constructor(options: Options) {
    this.#options = options;
  }

  get status(): LinkStatus {
    return this.#link?.status() ?? 'closed';
  }

  get isOpen(): boolean {
    return this.status === 'open';
  }

  /** Ends the link before it. */
  connect(url: string): Promise<void> {
    this.close();
    const { failure, loss, onOpen, onFrame } = this.#options;
    return new Promise((resolve, reject) => {
      let hasOpened = false;
      const link = createReconnectingSocket({
        url,
        connect: openSocket,
        onOpen() {
          hasOpened = true;
          onOpen();
          resolve();
        },
        onMessage(data) {
          onFrame(data instanceof ArrayBuffer ? new Uint8Array(data) : String(data));
          return true;
        },
        onStatus: (status) => {
          if (this.#link !== link) return;
          if (hasOpened && status === 'reconnecting') showToast(translateText(loss), { type: 'warn', duration: 9000 });
          if (!hasOpened && status === 'reconnecting') {
            reject(new Error(failure));
            this.close();
          }
          teamEvents.status.tell();
        },
      });
      this.#link = link;
      this.#overtake = () => reject(new OvertakenError());
      link.start();
    });
  }

  close(): void {
    const closed = this.#link;
    this.#link = null;
    closed?.stop();
    this.#overtake();
    if (closed) teamEvents.status.tell();
  }

  /** True when the open socket took it. */
  send(text: string): boolean {
    return this.isOpen && Boolean(this.#link?.send(text));
  }

  /** `onHeard` is called when the other side was heard since. */
  sendSurely(text: string, onHeard: () => void): boolean {
    return this.isOpen && Boolean(this.#link?.sendSurely(text, onHeard));
  }
}
