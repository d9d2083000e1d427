/** The talk with one mesh radio: it tells what it knows, and is then ready to send and to pass on what it hears. */
import { attempt } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { translateText } from '../../core/i18n/translation';
import type { BytePort } from '../../core/ports/byte-port';
import { wait } from '../../core/timing';
import type { RadioState } from '../links/link-hooks';
import { frameMeshPacket, MeshStreamFramer } from './framing';
import type { MeshUser, RadioEvent } from './radio-event';
import type { RadioLink } from './radio-link';
import { decodeFromRadio, meshNodeId } from './read-packets';
import { encodeHeartbeat, encodeMeshPacket, encodeWantConfig } from './write-packets';

export type MeshRadioState = RadioState['state'];

/**
 * `onState` is called at once on each change, from within the session's own steps, so it sees the
 * fields as they are at that moment.
 */
type Handlers = { onEvent(event: RadioEvent): void; onState(state: MeshRadioState): void };

const answerTime = 20_000; // ms
const heartbeatTime = 300_000; // ms
export const longestPayload = 220; // bytes
/** Wakes the radio's serial interface, which takes a moment. */
const wakeUp = new Uint8Array(32).fill(0xc3);
const wakeUpTime = 100; // ms

/** A radio that was opened. Once another one is, or it was closed, nothing of it counts. */
type Opening = { link: RadioLink; port?: BytePort; framer: MeshStreamFramer; nonce: number };

/**
 * Goes from off to connecting, syncing and ready, and back to syncing when the radio restarts.
 * `#current` decides what counts: whatever waits or listens compares its own opening with it, and
 * gives up when they differ.
 */
export class MeshRadioSession {
  #state: MeshRadioState = 'off';
  #current: Opening | null = null;
  #answerTimer: ReturnType<typeof setTimeout> | undefined;
  #heartbeat: ReturnType<typeof setInterval> | undefined;
  #nodes = new Map<number, MeshUser>();
  readonly #handlers: Handlers;

  where = '';
  /** Of the last failure. */
  error = '';
  /** The radio's own number, 0 until it's known. */
  myNode = 0;

  constructor(handlers: Handlers) {
    this.#handlers = handlers;
  }

  get state(): MeshRadioState {
    return this.#state;
  }

  get ready(): boolean {
    return this.#state === 'ready';
  }

  get nodeCount(): number {
    return this.#nodes.size;
  }

  nodeName(node: number): string {
    const user = this.#nodes.get(node);
    // An empty name counts as none, so the next one is tried, and the number's text is the last
    // resort.
    return user?.longName || user?.shortName || meshNodeId(node);
  }

  /** True when the radio was asked for what it knows. `error` tells what went wrong. */
  async open(link: RadioLink): Promise<boolean> {
    // Ends the earlier opening with its timers and port before the fields are set anew.
    this.close();
    // From 1 to 2147483646, so never 0. The radio's answer has to repeat it, which tells it from
    // the answer to another request.
    const nonce = 1 + Math.floor(Math.random() * 2_147_483_646);
    const opening: Opening = { link, framer: new MeshStreamFramer(), nonce };
    this.#current = opening;
    this.#nodes.clear();
    this.myNode = 0;
    this.where = link.label;
    this.#setState('connecting');
    try {
      await this.#openPort(opening);
      // False when it was closed or replaced, or has failed through a listener, while the port was
      // being opened.
      return this.#current === opening;
    } catch (error) {
      // A late failure of a replaced opening must not close the one that came after it.
      if (this.#current === opening) this.#fail(error);
      return false;
    }
  }

  async #openPort(opening: Opening): Promise<void> {
    // Asked after each wait, since the user may have closed the radio or opened another one
    // meanwhile.
    const isReplaced = (): boolean => this.#current !== opening;
    const port = await opening.link.choosePort();
    if (isReplaced()) return;
    // Kept before it is opened, so that `close` can reach the port while that is still going on.
    opening.port = port;
    port.onData((bytes) => !isReplaced() && this.#receive(opening, bytes));
    port.onError((error) => !isReplaced() && this.#fail(error));
    const { label } = await port.open();
    if (isReplaced()) return;
    this.where = label;
    this.#setState('syncing');
    if (opening.link.mode === 'stream') {
      await port.write(wakeUp);
      await wait(wakeUpTime);
      if (isReplaced()) return;
    }
    // Each beat writes to the opening that is current then. `close` has to stop it, or beats of
    // several openings would add up.
    this.#heartbeat = setInterval(() => this.#write(encodeHeartbeat()), heartbeatTime);
    this.#ask(opening);
  }

  /** Until it has told what it knows, a radio passes nothing on. */
  #ask({ nonce }: Opening): void {
    // After a restart this takes the state back from ready, so `send` refuses until the radio has
    // told everything again.
    this.#setState('syncing');
    clearTimeout(this.#answerTimer);
    this.#answerTimer = setTimeout(
      () =>
        this.#fail(
          new Error(translateText('No reply from the radio. Is it a Meshtastic device, and is another app using it?')),
        ),
      answerTime,
    );
    this.#write(encodeWantConfig(nonce));
  }

  #write(bytes: Uint8Array<ArrayBuffer>): void {
    // Remembered for the failure below, which may come when another radio is open. Before a port
    // is chosen, nothing is written.
    const opening = this.#current;
    opening?.port
      ?.write(opening.link.mode === 'stream' ? frameMeshPacket(bytes) : bytes)
      .catch((error) => this.#current === opening && this.#fail(error));
  }

  #receive(opening: Opening, bytes: Uint8Array): void {
    const single = opening.link.mode === 'message' && decodeFromRadio(bytes);
    const events = opening.link.mode === 'stream' ? opening.framer.feed(bytes) : single ? [single] : [];
    for (const event of events) {
      // Noted before it is passed on, so the handler already finds a new name or the radio's own
      // number.
      this.#note(event, opening);
      void attempt('radio-event', () => this.#handlers.onEvent(event));
    }
  }

  #note(event: RadioEvent, opening: Opening): void {
    if (event.kind === 'myInfo') this.myNode = event.nodeNum;
    // News without a user leaves the name that is known.
    if (event.kind === 'nodeInfo' && event.user) this.#nodes.set(event.nodeNum, event.user);
    if (event.kind === 'user') this.#nodes.set(event.meta.from, event.user);
    if (event.kind === 'configComplete' && event.id === opening.nonce && this.#state === 'syncing') {
      clearTimeout(this.#answerTimer);
      this.#setState('ready');
    }
    // While the port is still connecting there is no need to ask, as opening it ends with the same
    // request.
    if (event.kind === 'rebooted' && this.#state !== 'connecting') this.#ask(opening);
  }

  /** To everybody. True when it was handed to the radio, which doesn't tell whether anybody hears it. */
  send(port: number, payload: Uint8Array): boolean {
    // 220 bytes go out, 221 don't. An empty payload is refused too, which is what the bridge hands
    // over when no cut of a chat fits.
    if (!this.ready || payload.length === 0 || payload.length > longestPayload) return false;
    this.#write(encodeMeshPacket(port, payload));
    return true;
  }

  close(): void {
    clearTimeout(this.#answerTimer);
    clearInterval(this.#heartbeat);
    const closed = this.#current;
    // Forgotten before the state is told and the port closes, so that errors from the closing port
    // no longer count. A second call finds nothing to close.
    this.#current = null;
    this.#setState('off');
    void closed?.port?.close();
  }

  #fail(error: unknown): void {
    const reason = translateText(errorText(error));
    // Set before closing, because the handler that hears of "off" reads the error right then.
    this.error = reason || translateText('The radio ({where}) went away.', { where: this.where });
    this.close();
  }

  #setState(state: MeshRadioState): void {
    if (state === this.#state) return;
    this.#state = state;
    // "Off" leaves the error in place for whoever asks. Connecting clears it, so a radio that the
    // user closes himself ends without one.
    if (state !== 'off') this.error = '';
    this.#handlers.onState(state);
  }
}
