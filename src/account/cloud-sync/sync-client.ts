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
export type CloudSyncClient = ReturnType<typeof createCloudSyncClient>;

// In milliseconds
const pullInterval = 60_000;
const nudgeDelay = 1500;
/** Changes that never pause are sent all the same. */
const longestNudge = 5000;
const pauseStep = 5000;
const longestPause = 60_000;
const longestWatch = 40_000;

const isSeen = (): boolean => !document.hidden;

export function createCloudSyncClient(
  cycle: SyncCycle,
  { currentSession, syncRequest }: ReturnType<typeof createSyncRequests>,
  onFull: () => void,
) {
  const client = { running: false, status: 'off' as CloudSyncStatus, error: '', start, stop, nudge, syncNow };
  let current: Promise<void> | undefined;
  let isAnotherWanted = false;
  let nudged: { since: number; timer: ReturnType<typeof setTimeout> } | undefined;
  /** While this tab waits for its turn or has it. Aborted when it lets go. */
  let turn: AbortController | undefined;
  let hasTurn = false;
  let listening: AbortController | undefined;
  let wake = (): void => {};

  async function runSyncCycle(): Promise<void> {
    const session = currentSession();
    client.status = session ? 'syncing' : 'signed_out';
    if (!session) return;
    try {
      const { isFull, hasMore } = await cycle.run(session.user);
      client.error = isFull ? 'quota' : '';
      client.status = isFull ? 'error' : 'ok';
      if (isFull) onFull();
      if (hasMore) isAnotherWanted = true;
    } catch (error) {
      client.error = errorText(error);
      client.status = client.error === 'signed_out' ? 'signed_out' : 'error';
      const isUsual =
        client.status === 'signed_out' || isUnreachable(error) || (error as Error).name === 'TimeoutError';
      if (!isUsual) recordError(error, 'cloud-sync', 'warn');
    }
  }

  /** Ends with the cycle. One that is under way is followed by another. */
  function syncNow(): Promise<void> {
    if (!client.running) return Promise.resolve();
    endNudge();
    if (!hasTurn) {
      isAnotherWanted = true;
      takeTurn();
      return Promise.resolve();
    }
    if (current) isAnotherWanted = true;
    current ??= runSyncCycle().finally(() => {
      current = undefined;
      if (!client.running) client.status = 'off';
      if (isAnotherWanted) nudge();
      isAnotherWanted = false;
    });
    return current;
  }

  function endNudge(): void {
    clearTimeout(nudged?.timer);
    nudged = undefined;
  }

  /** After a change: soon, so that others can come with it. */
  function nudge(): void {
    if (!client.running) return;
    wake();
    const since = nudged?.since ?? Date.now();
    endNudge();
    const delay = Math.min(nudgeDelay, since + longestNudge - Date.now());
    nudged = { since, timer: setTimeout(syncNow, isSeen() ? delay : 0) };
  }

  function takeTurn(): void {
    if (turn) return;
    turn = new AbortController();
    const { signal } = turn;
    const run = () => oneTabAtATime('quarlith-cloud-sync', () => syncInTurn(signal));
    void attempt('cloud-sync', run).finally(() => {
      turn = undefined;
      if (client.running && (isSeen() || isAnotherWanted)) takeTurn();
    });
  }

  /** Until the signal ends it. A hidden tab does what there is to do, and lets go. */
  async function syncInTurn(signal: AbortSignal): Promise<void> {
    if (signal.aborted) return;
    hasTurn = true;
    isAnotherWanted = false;
    void watchRemoteChanges(signal);
    const timer = setInterval(syncNow, pullInterval);
    void syncNow();
    if (isSeen()) await new Promise((resolve) => signal.addEventListener('abort', resolve));
    turn?.abort();
    clearInterval(timer);
    do {
      await (current ?? (nudged && syncNow()));
      if (!current && !nudged) await cycle.close();
    } while (current || nudged);
    hasTurn = false;
  }

  function followSight(): void {
    if (isSeen()) void syncNow();
    else turn?.abort();
  }

  const pause = (ms: number): Promise<void> =>
    new Promise((resolve) => {
      const timer = setTimeout(resolve, ms);
      wake = () => {
        clearTimeout(timer);
        resolve();
      };
    });

  /** The service answers as soon as another device has changed something. */
  async function watchRemoteChanges(signal: AbortSignal): Promise<void> {
    let failures = 0;
    signal.addEventListener('abort', () => wake());
    while (!signal.aborted) {
      const user = currentSession()?.user;
      const cursor = user ? cycle.cursorOf(user) : null;
      if (!user || cursor === null) {
        await pause(pauseStep);
        continue;
      }
      try {
        const path = `/v1/sync/items/watch?since=${encodeURIComponent(cursor)}&wait=25`;
        const { changed } = await syncRequest(user, path, { limit: longestWatch, signal });
        failures = 0;
        if (typeof changed !== 'boolean') await pause(pullInterval);
        if (changed !== true) continue;
        await current; // it may have been a change of this device
        if (cycle.cursorOf(user) === cursor) await syncNow();
        if (cycle.cursorOf(user) === cursor) await pause(pauseStep);
      } catch {
        // The next cycle tells what is wrong.
        failures++;
        await pause(Math.min(failures * pauseStep, longestPause));
      }
    }
  }

  function start(): void {
    if (client.running) return;
    client.running = true;
    listening = new AbortController();
    const { signal } = listening;
    document.addEventListener('visibilitychange', followSight, { signal });
    window.addEventListener('online', () => isSeen() && void syncNow(), { signal });
    if (isSeen()) takeTurn();
  }

  /** A cycle that is under way runs to its end. */
  function stop(): void {
    client.running = false;
    client.status = 'off';
    listening?.abort();
    endNudge();
    turn?.abort();
  }

  return client;
}
