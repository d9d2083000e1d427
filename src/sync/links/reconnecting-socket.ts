/**
 * A WebSocket that opens again by itself, also where the network has swallowed it without a word. What is lost with it is
 * the sender's to repeat.
 */
import { errorText } from '../../core/error-text';
import type { LinkStatus } from './link-list';
import { createSilenceWatch } from './silence-watch';

/** Milliseconds. `random` answers from 0 up to 1. */
type Waits = { baseDelayMs?: number; maxDelayMs?: number; random?: () => number };

type Options = Waits & {
  url: string;
  /** At every opening, not only the first. */
  onOpen?(): void;
  /** True for what comes from somebody who hears this device. */
  onMessage?(data: unknown): boolean;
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
  /** As `send`. `onHeard` is called when the other side was heard since. */
  sendSurely(text: string, onHeard: () => void): boolean;
  /** Bytes that haven't left this device yet. */
  waiting(): number;
};

/** The wait after `failures` in a row, which differ from device to device: a relay that comes back isn't stormed. */
export function reconnectDelayMs(
  failures: number,
  { baseDelayMs = 1000, maxDelayMs = 30_000, random = Math.random }: Waits = {},
): number {
  const longest = Math.min(baseDelayMs * 2 ** failures, maxDelayMs);
  return Math.max(1, Math.round(longest / 2 + (random() * longest) / 2));
}

// Milliseconds
/** On a slow line a new socket opens after all that waits there. */
const patience = 60_000;
/** What is heard so shortly after something was sent can be older. */
const crossing = 5000;

/** Milliseconds on a slow line. Whatever is short, such as a position, is no reason for patience. */
const longestWrite = 1000;
/** Characters a millisecond. No browser tells what still waits in the system, which can be all items. */
const slowestLine = 2;

export function createReconnectingSocket(options: Options): ReconnectingSocket {
  const { url, timeoutMs = 10_000, connect = (address: string) => new WebSocket(address) } = options;
  let socket: WebSocket | undefined;
  let status: LinkStatus = 'closed';
  let failures = 0;
  let isStopped = true;
  let timer: ReturnType<typeof setTimeout> | undefined; // for the opening, and then for the next attempt
  let busyUntil = 0; // if the line is slow
  /** `due`: what is heard from then on comes from somebody who has got it. */
  let unheard: { due: number; onHeard(): void }[] = [];

  const silence = createSilenceWatch(
    [url],
    () => (busyUntil - Date.now() > longestWrite ? patience : timeoutMs),
    () => {
      forget('closing a silent socket');
      tryLater();
    },
  );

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
      failures = busyUntil = 0;
      unheard = [];
      silence.begin();
      status = 'open';
      options.onOpen?.(); // what it says comes first
      options.onStatus?.(status);
    });
    opening.onmessage = ifCurrent(({ data }) => {
      silence.begin();
      if (!options.onMessage?.(data)) return;
      const heard = unheard.filter(({ due }) => Date.now() >= due);
      unheard = unheard.filter((text) => !heard.includes(text));
      for (const { onHeard } of heard) onHeard();
    });
    opening.onclose = ifCurrent(() => {
      socket = undefined;
      tryLater();
    });
  }

  function tryLater(): void {
    clearTimeout(timer);
    silence.end();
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

  function send(text: string): boolean {
    if (socket?.readyState !== 1) return false;
    try {
      socket.send(text);
      busyUntil = Math.max(busyUntil, Date.now()) + text.length / slowestLine;
      return true;
    } catch (error) {
      console.warn('[link/reconnect] send failed:', errorText(error));
      return false;
    }
  }

  function sendSurely(text: string, onHeard: () => void): boolean {
    if (!send(text)) return false;
    unheard.push({ due: busyUntil + crossing, onHeard });
    silence.hurry();
    return true;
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
      silence.end();
      forget('close on stop');
      setStatus('closed');
    },
    status: () => status,
    send,
    sendSurely,
    waiting: () => socket?.bufferedAmount ?? 0,
  };
}
