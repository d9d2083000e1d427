/** A WebSocket that opens again by itself. Nothing is kept for later: what is sent while it is away is the sender's to repeat. */
import { errorText } from '../../core/error-text';
import type { LinkStatus } from './link-list';

/** Milliseconds. `random` answers from 0 up to 1. */
type Waits = { baseDelayMs?: number; maxDelayMs?: number; random?: () => number };

type Options = Waits & {
  url: string;
  /** At every opening, not only the first. */
  onOpen?(): void;
  onMessage?(data: unknown): void;
  /** At every change. */
  onStatus?(status: LinkStatus): void;
  timeoutMs?: number;
  connect?(url: string): WebSocket;
};

export type ReconnectingSocket = {
  start(): void;
  stop(): void;
  status(): LinkStatus;
  /** True when the open socket took it. */
  send(text: string): boolean;
};

/** The wait after `failures` in a row, which differ from device to device: a relay that comes back isn't stormed. */
export function reconnectDelayMs(
  failures: number,
  { baseDelayMs = 1000, maxDelayMs = 30_000, random = Math.random }: Waits = {},
): number {
  const longest = Math.min(baseDelayMs * 2 ** failures, maxDelayMs);
  return Math.max(1, Math.round(longest / 2 + (random() * longest) / 2));
}

export function createReconnectingSocket(options: Options): ReconnectingSocket {
  const { url, timeoutMs = 10_000, connect = (address: string) => new WebSocket(address) } = options;
  let socket: WebSocket | undefined;
  let status: LinkStatus = 'closed';
  let failures = 0;
  let isStopped = true;
  let timer: ReturnType<typeof setTimeout> | undefined; // for the opening, and then for the next attempt

  function setStatus(next: LinkStatus): void {
    if (next === status) return;
    status = next;
    options.onStatus?.(status);
  }

  function open(): void {
    setStatus(failures === 0 ? 'connecting' : 'reconnecting');
    if (isStopped) return;
    let opening: WebSocket;
    try {
      opening = connect(url);
    } catch (error) {
      console.warn('[link/reconnect] could not create socket:', errorText(error));
      tryLater();
      return;
    }
    socket = opening;
    timer = setTimeout(() => {
      forget('closing a stalled socket');
      tryLater();
    }, timeoutMs);
    // One that was replaced or stopped may still report.
    const ifCurrent =
      <Event>(react: (event: Event) => void) =>
      (event: Event): void => {
        if (socket === opening) react(event);
      };
    opening.onopen = ifCurrent(() => {
      clearTimeout(timer);
      failures = 0;
      setStatus('open');
      options.onOpen?.();
    });
    opening.onmessage = ifCurrent(({ data }) => options.onMessage?.(data));
    opening.onclose = ifCurrent(() => {
      socket = undefined;
      tryLater();
    });
  }

  function tryLater(): void {
    clearTimeout(timer);
    setStatus('reconnecting');
    if (isStopped) return; // whoever heard of the failure may have given up
    timer = setTimeout(open, reconnectDelayMs(failures, options));
    failures++;
  }

  function forget(reason: string): void {
    const old = socket;
    socket = undefined;
    try {
      old?.close();
    } catch (error) {
      console.warn(`[link/reconnect] ${reason}:`, errorText(error));
    }
  }

  return {
    start() {
      if (!isStopped) return;
      isStopped = false;
      failures = 0;
      open();
    },
    stop() {
      isStopped = true;
      clearTimeout(timer);
      forget('close on stop');
      setStatus('closed');
    },
    status: () => status,
    send(text) {
      if (socket?.readyState !== 1) return false;
      try {
        socket.send(text);
        return true;
      } catch (error) {
        console.warn('[link/reconnect] send failed:', errorText(error));
        return false;
      }
    },
  };
}
