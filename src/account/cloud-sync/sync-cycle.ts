/**
 * Brings the map items and the user's account together: takes what is new on the service, and sends what has changed here.
 *
 * The page can end at any moment. The stored state may then be older than the stored items, which makes some work twice;
 * it must never be newer. So it is stored after the items that it speaks of.
 */
import { recordError } from '../../core/error-log';
import { oneTabAtATime } from '../../core/one-tab';
import { startSlices, wait } from '../../core/timing';
import type { ItemChange } from '../../objects/store/item-feed';
import type { MapObject } from '../../objects/store/map-object';
import { type CloudSyncItem, hashOf, readCloudItems, timeOf } from './cloud-item';
import { planCloudPull } from './pull-plan';
import { fitsBatch, type PlannedPush, planCloudPush } from './push-plan';
import { type SyncRequest, signedOut } from './sync-request';
import { type CloudSyncState, freshState, readSyncState, writeSyncState } from './sync-state';

/** The items on this device, by the text of their ids. */
export type SyncedItems = {
  /** Fails when the stored items can't be read. Gives the name of the database that they are in. */
  load(): Promise<string>;
  /** Those of all that were deleted, and of all items. */
  ids(): string[];
  /** Only what goes into the account. */
  find(id: string): MapObject | undefined;
  /** Null for what the user hasn't deleted. */
  deletedAt(id: string): number | null;
  /** Whether others deleted it who used this device. The account keeps it, and gives it back. */
  isLost(id: string): boolean;
  /** The deletion has this time, unless it has a later one. */
  bury(id: string, time: number): void;
  apply(record: Partial<MapObject>): void;
  remove(id: string, time: number): void;
  /** False when the device could not store them. */
  save(): Promise<boolean>;
};

export type StateStorage = { read(): string | null; write(text: string): boolean };

/** What is done to the whole map waits for it, in every tab. */
export const pullTurn = 'quarlith-cloud-pull';
/** Milliseconds of work that may have to be done again when the page ends. Storing takes longer the more items there are. */
const longestUnstored = 30_000;
/** Milliseconds after which a full account is offered the same items again: they can be megabytes, on a mobile network. */
const fullPause = 600_000;
/** Milliseconds after which a pull lets changes go out. */
const sendPause = 1500;
/** Items that go out before an answer is looked at. */
const sentMeanwhile = 100;
/** Milliseconds of sending after which the service is asked for news. */
const longestDeaf = 5000;
/** Points. What people draw has fewer. */
const longLine = 100;

export class SyncCycle {
  #state: CloudSyncState = freshState('');
  /** What may differ from the service's copy. */
  #due = new Set<string>();
  /** What has changed on this page, of all that is due. */
  #changed = new Set<string>();
  /** What the user has hidden here or put into folders, until the state says so. */
  #arranged = new Set<string>();
  /** What the account had no room for, and when it is due again. */
  #tooMuch = { ids: new Set<string>(), until: 0 };
  #user = '';
  #isOpen = false;
  /** Since when the state isn't stored as it is. */
  #changedAt: number | undefined;
  #isTaking = false;

  constructor(
    readonly items: SyncedItems,
    readonly storage: StateStorage,
    readonly request: SyncRequest,
    readonly currentUser: () => string | null,
  ) {}

  /** Null while the state is another user's. */
  cursorOf(user: string): string | null {
    return this.#state.user === user ? this.#state.cursor : null;
  }

  /** Another tab may then change the stored state. */
  async close(): Promise<void> {
    this.#isOpen = false;
    await this.#store().catch(() => {}); // the one before is as good
  }

  async #open(): Promise<void> {
    const store = await this.items.load();
    this.#start(readSyncState(this.storage.read(), store));
    this.#isOpen = true;
  }

  #start(state: CloudSyncState): void {
    this.#state = state;
    this.#due = new Set(this.items.ids());
  }

  /** Returns false for the changes that this has made itself. */
  noteChange({ changed, removed, from, isOwn }: ItemChange): boolean {
    if (this.#isTaking) return false;
    for (const { id } of [...changed, ...removed]) {
      this.#due.add(String(id));
      this.#changed.add(String(id));
    }
    const arranged = from === 'here' ? changed.filter(({ visible }) => isOwn || visible === false) : [];
    for (const { id } of arranged) this.#arranged.add(String(id));
    return true;
  }

  /** `isFull` tells that the account has no room for some items. */
  async run(user: string): Promise<{ isFull: boolean }> {
    this.#user = user;
    if (!this.#isOpen) await this.#open();
    this.#check();
    if (this.#state.user !== user) this.#start(freshState(this.#state.store, user));
    await this.#noteArranged();
    await this.#askForLost();
    await this.pullRemoteChanges();
    if (await this.pushLocalChanges()) await this.pullRemoteChanges();
    await this.#storeLater();
    return { isFull: this.#tooMuch.ids.size > 0 };
  }

  /** Stored before the service is asked: without a signal, the page may end long before there is an answer. */
  async #noteArranged(): Promise<void> {
    if (this.#arranged.size === 0) return;
    const { known } = this.#state;
    for (const id of this.#arranged) {
      if (this.items.find(id)) known.set(id, { v: 0, h: '', ...known.get(id), own: true });
    }
    this.#arranged.clear();
    this.#changedAt ??= performance.now();
    await this.#store();
  }

  /** The service tells all items once more, of which this device takes only what it lacks. */
  async #askForLost(): Promise<void> {
    const { known } = this.#state;
    const lost = [...this.#due].filter((id) => known.get(id)?.h && !this.items.find(id) && this.items.isLost(id));
    if (lost.length === 0) return;
    for (const id of lost) known.delete(id);
    this.#state.cursor = '0';
    this.#changedAt ??= performance.now();
    await this.#store(); // a deletion is forgotten as soon as its item is back, and before that is stored
  }

  #check(): void {
    if (this.currentUser() !== this.#user) throw signedOut();
  }

  async #noteProgress(): Promise<void> {
    this.#changedAt ??= performance.now();
    await this.#storeLater();
  }

  async #storeLater(): Promise<void> {
    if (performance.now() - (this.#changedAt ?? Number.POSITIVE_INFINITY) > longestUnstored) await this.#store();
  }

  async #store(): Promise<void> {
    if (this.#changedAt === undefined) return;
    if (!(await this.items.save())) throw new Error('The map items could not be stored');
    this.#check();
    this.#changedAt = undefined;
    // An older state is as good, and makes more work.
    if (!this.storage.write(writeSyncState(this.#state))) {
      recordError('The state of cloud sync could not be stored', 'cloud-sync', 'warn');
    }
  }

  pullRemoteChanges(): Promise<void> {
    return oneTabAtATime(pullTurn, async () => {
      const { cursor } = this.#state;
      await this.#pullPages();
      if (this.#state.cursor !== cursor) await this.items.save(); // the other tabs have them when it is their turn
    });
  }

  async #pullPages(): Promise<void> {
    for (;;) {
      const { cursor } = this.#state;
      const path = `/v1/sync/items?since=${encodeURIComponent(cursor)}`;
      const answer = await this.#sendMeanwhile(this.request(this.#user, path));
      const pause = startSlices();
      for (const entry of readCloudItems(answer.items)) {
        await pause();
        this.#check();
        this.#take(entry);
      }
      if (answer.cursor != null) this.#state.cursor = String(answer.cursor);
      if (this.#state.cursor === cursor) return;
      await this.#noteProgress();
      if (answer.more !== true) return;
    }
  }

  /**
   * An answer can take minutes, also one with what was sent from here. A find doesn't wait for it, but tracks do: what
   * comes would have to wait for them.
   */
  async #sendMeanwhile<Answer>(request: Promise<Answer>): Promise<Answer> {
    let isComing = true;
    const answer = request.finally(() => {
      isComing = false;
    });
    while (isComing) {
      await Promise.race([answer, wait(sendPause)]);
      const ids = [...this.#changed].filter((id) => !this.#isLong(id)).slice(0, sentMeanwhile);
      if (isComing && ids.length > 0) await this.pushLocalChanges(new Set(ids)).catch(() => {}); // still due
    }
    return answer;
  }

  #take(entry: CloudSyncItem): void {
    const { id, updatedAt: v } = entry;
    const { known } = this.#state;
    const step = planCloudPull(entry, known.get(id), this.items.find(id));
    if (step.kind === 'seen') return;
    this.#isTaking = true;
    try {
      if (step.kind === 'remove') this.items.remove(id, v);
      if (step.kind === 'apply') this.items.apply(step.record);
    } catch (error) {
      recordError(error, 'cloud-sync'); // the others are still to come
    }
    this.#isTaking = false;
    const item = this.items.find(id);
    const isTaken = step.kind === 'apply' && item && timeOf(item) === step.record.updatedAt;
    known.set(id, { v, h: isTaken ? hashOf(item) : '', ...(step.kind === 'remove' && { dead: true }) });
    if (!isTaken) this.#due.add(id);
  }

  /** Tells whether anything was sent since the service was last asked for news. */
  async pushLocalChanges(ids: ReadonlySet<string> = this.#due): Promise<boolean> {
    if (Date.now() >= this.#tooMuch.until) {
      for (const id of this.#tooMuch.ids) this.#due.add(id);
    }
    /** Taken from what is due, and not yet agreed on. */
    const open = new Set<string>();
    let isSent = false;
    let askedAt = performance.now();
    try {
      for (;;) {
        const batch = await this.#takeBatch(ids, open);
        if (batch.length === 0) return isSent;
        isSent = true;
        await this.#send(batch, open);
        if (ids !== this.#due || performance.now() - askedAt < longestDeaf) continue;
        await this.pullRemoteChanges();
        isSent = false;
        askedAt = performance.now();
      }
    } finally {
      for (const id of open) this.#due.add(id);
    }
  }

  #isLong(id: string): boolean {
    return (this.items.find(id)?.latlngs?.length ?? 0) > longLine;
  }

  /** Tracks come last: a find doesn't wait for those that were imported before it. */
  async #takeBatch(ids: ReadonlySet<string>, open: Set<string>): Promise<PlannedPush[]> {
    const batch: PlannedPush[] = [];
    const pause = startSlices();
    // What changes again while it is sent waits for the next time.
    const due = [...ids].filter((id) => this.#due.has(id) && !open.has(id));
    for (const id of [...due.filter((id) => !this.#isLong(id)), ...due.filter((id) => this.#isLong(id))]) {
      await pause();
      const planned = this.#plan(id);
      if (planned && !fitsBatch(batch, planned)) break;
      this.#due.delete(id);
      this.#changed.delete(id);
      if (!planned) continue;
      open.add(id);
      batch.push(planned);
    }
    return batch;
  }

  #plan(id: string): PlannedPush | null {
    this.#tooMuch.ids.delete(id);
    const known = this.#state.known.get(id);
    const [local, deletedAt] = [this.items.find(id), this.items.deletedAt(id)];
    const planned = planCloudPush(id, { known, local, deletedAt, now: Date.now() });
    if (!planned && known?.own) this.#state.known.set(id, { ...known, own: undefined }); // taken back
    // Who undoes the deletion now must be later than it.
    if (planned?.entry.deleted) this.items.bury(id, planned.entry.updatedAt);
    return planned;
  }

  async #send(batch: readonly PlannedPush[], open: Set<string>): Promise<void> {
    const body = { items: batch.map(({ entry }) => entry) };
    const { results } = await this.request(this.#user, '/v1/sync/items', { method: 'POST', body });
    const sent = new Map(batch.map((planned) => [planned.entry.id, planned]));
    for (const result of Array.isArray(results) ? results : []) {
      const { id, ok, stale, error } = Object(result);
      const planned = sent.get(String(id));
      // A stale one meets the newer version with the next pull, and what has no answer is sent again.
      if (!planned || stale || !(ok || error)) continue;
      open.delete(planned.entry.id);
      if (error === 'quota') {
        if (this.#tooMuch.ids.size === 0) this.#tooMuch.until = Date.now() + fullPause;
        this.#tooMuch.ids.add(planned.entry.id);
        continue;
      }
      if (error) recordError(`The account refused a map item: ${error}`, 'cloud-sync', 'warn');
      this.#state.known.set(planned.entry.id, planned.known);
      if (ok && planned.entry.deleted) this.#tooMuch.until = 0; // there may be room again
    }
    await this.#noteProgress();
  }
}
