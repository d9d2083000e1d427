/**
 * When the map items are synced, and in which tab: in one at a time, the one in sight. What the others change reaches it
 * through the storage, and what it takes from the account reaches them the same way.
 */
import { attempt, recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { oneTabAtATime } from '../../core/one-tab';
import { isUnreachable } from '../../core/service-requests';
import type { SyncCycle } from './sync-cycle';
import type { createSyncRequests } from './sync-request';

export type CloudSyncStatus = 'off' | 'syncing' | 'ok' | 'error' | 'signed_out';

// In milliseconds
const pullInterval = 60_000;
const nudgeDelay = 1500;
/** Changes that never pause are sent all the same. */
const longestNudge = 5000;
const pauseStep = 5000;
const longestPause = 60_000;
const longestWatch = 40_000;

const isSeen = (): boolean => !document.hidden;

export class CloudSyncClient {
  running = false;
  status: CloudSyncStatus = 'off';
  error = '';
  #cycling: Promise<void> | undefined;
  #isAnotherWanted = false;
  #nudged: { since: number; timer: ReturnType<typeof setTimeout> } | undefined;
  /** While this tab waits for its turn or has it. Aborted when it lets go. */
  #turn: AbortController | undefined;
  #hasTurn = false;
  #listening: AbortController | undefined;
  #wake = (): void => {};

  constructor(
    readonly cycle: SyncCycle,
    readonly requests: ReturnType<typeof createSyncRequests>,
    readonly onFull: () => void,
  ) {}

  start(): void {
    if (this.running) return;
    this.running = true;
    this.#listening = new AbortController();
    const { signal } = this.#listening;
    document.addEventListener('visibilitychange', () => this.#followSight(), { signal });
    window.addEventListener('online', () => isSeen() && void this.syncNow(), { signal });
    if (isSeen()) this.#takeTurn();
  }

  /** A cycle that is under way runs to its end. */
  stop(): void {
    this.running = false;
    this.status = 'off';
    this.#listening?.abort();
    this.#endNudge();
    this.#turn?.abort();
  }

  /** After a change: soon, so that others can come with it. */
  nudge(): void {
    if (!this.running) return;
    this.#wake();
    const since = this.#nudged?.since ?? Date.now();
    this.#endNudge();
    const delay = Math.min(nudgeDelay, since + longestNudge - Date.now());
    this.#nudged = { since, timer: setTimeout(() => this.syncNow(), isSeen() ? delay : 0) };
  }

  #endNudge(): void {
    clearTimeout(this.#nudged?.timer);
    this.#nudged = undefined;
  }

  /** Ends with the cycle. One that is under way is followed by another. */
  syncNow(): Promise<void> {
    if (!this.running) return Promise.resolve();
    this.#endNudge();
    if (!this.#hasTurn) {
      this.#isAnotherWanted = true;
      this.#takeTurn();
      return Promise.resolve();
    }
    if (this.#cycling) this.#isAnotherWanted = true;
    this.#cycling ??= this.#runCycle().finally(() => {
      this.#cycling = undefined;
      if (!this.running) this.status = 'off';
      if (this.#isAnotherWanted) this.nudge();
      this.#isAnotherWanted = false;
    });
    return this.#cycling;
  }

  async #runCycle(): Promise<void> {
    const session = this.requests.currentSession();
    this.status = session ? 'syncing' : 'signed_out';
    if (!session) return;
    try {
      const { isFull } = await this.cycle.run(session.user);
      this.error = isFull ? 'quota' : '';
      this.status = isFull ? 'error' : 'ok';
      if (isFull) this.onFull();
    } catch (error) {
      this.error = errorText(error);
      this.status = this.error === 'signed_out' ? 'signed_out' : 'error';
      const isUsual = this.status === 'signed_out' || isUnreachable(error) || (error as Error).name === 'TimeoutError';
      if (!isUsual) recordError(error, 'cloud-sync', 'warn');
    }
  }

  #followSight(): void {
    if (isSeen()) void this.syncNow();
    else this.#turn?.abort();
  }

  #takeTurn(): void {
    if (this.#turn) return;
    this.#turn = new AbortController();
    const { signal } = this.#turn;
    const run = () => oneTabAtATime('quarlith-cloud-sync', () => this.#syncInTurn(signal));
    void attempt('cloud-sync', run).finally(() => {
      this.#turn = undefined;
      if (this.running && (isSeen() || this.#isAnotherWanted)) this.#takeTurn();
    });
  }

  /** Until the signal ends it. A hidden tab does what there is to do, and lets go. */
  async #syncInTurn(signal: AbortSignal): Promise<void> {
    if (signal.aborted) return;
    this.#hasTurn = true;
    this.#isAnotherWanted = false;
    void this.#watchRemoteChanges(signal);
    const timer = setInterval(() => this.syncNow(), pullInterval);
    void this.syncNow();
    if (isSeen()) await new Promise((resolve) => signal.addEventListener('abort', resolve));
    this.#turn?.abort();
    clearInterval(timer);
    do {
      await (this.#cycling ?? (this.#nudged && this.syncNow()));
      if (!this.#cycling && !this.#nudged) await this.cycle.close();
    } while (this.#cycling || this.#nudged);
    this.#hasTurn = false;
  }

  /** The service answers as soon as another device has changed something. */
  async #watchRemoteChanges(signal: AbortSignal): Promise<void> {
    let failures = 0;
    signal.addEventListener('abort', () => this.#wake());
    while (!signal.aborted) {
      const user = this.requests.currentSession()?.user;
      const cursor = user ? this.cycle.cursorOf(user) : null;
      if (!user || cursor === null) {
        await this.#pause(pauseStep);
        continue;
      }
      try {
        const path = `/v1/sync/items/watch?since=${encodeURIComponent(cursor)}&wait=25`;
        const { changed } = await this.requests.syncRequest(user, path, { limit: longestWatch, signal });
        failures = 0;
        if (typeof changed !== 'boolean') await this.#pause(pullInterval);
        if (changed !== true) continue;
        await this.#cycling; // it may have been a change of this device
        if (this.cycle.cursorOf(user) === cursor) await this.syncNow();
        if (this.cycle.cursorOf(user) === cursor) await this.#pause(pauseStep);
      } catch {
        // The next cycle tells what is wrong.
        failures++;
        await this.#pause(Math.min(failures * pauseStep, longestPause));
      }
    }
  }

  /** A nudge ends it. */
  #pause(ms: number): Promise<void> {
    return new Promise((resolve) => {
      const timer = setTimeout(resolve, ms);
      this.#wake = () => {
        clearTimeout(timer);
        resolve();
      };
    });
  }
}
