/**
 * The items on their way to a member, or over a relay to all. They go one by one, so that positions and chat get through
 * in between. Each is read when its turn comes: what changes while it waits is sent once.
 */
import { attempt } from '../../core/error-log';
import type { MapObject, ObjectId } from '../../objects/store/map-object';
import { pickFields } from '../../objects/store/object-fields';
import { findObject, mapObjects } from '../../objects/store/object-store';
import { itemTombstones } from '../../objects/store/tombstones';

type Entry = { id: ObjectId; isDeletion?: boolean };

/** Resolves when there is room for more. */
type Send = (type: 'obj' | 'del', payload: object) => Promise<void>;

/** Milliseconds within which one of those who have an item sends it to a newcomer. */
const longestWait = 3000;

export const toSyncObjectRecord = (item: MapObject): Partial<MapObject> => ({
  ...pickFields(item, 'peers'),
  syncedAt: Date.now(),
});

const versionOf = ({ updatedAt }: MapObject): number => Number(updatedAt) || 0;

export class ItemQueue {
  /** What has just changed goes before the long list for a newcomer. */
  #news = new Map<string, Entry>();
  #list = new Map<string, Entry>();
  /** Which version of which item the other side has, from anybody. */
  #passed = new Map<string, number>();
  #waiting: ReturnType<typeof setTimeout> | undefined;
  #isSending = false;
  readonly #send: Send;

  constructor(send: Send) {
    this.#send = send;
  }

  add(id: ObjectId, isDeletion = false): void {
    this.#news.delete(String(id)); // it goes to the end
    this.#news.set(String(id), { id, isDeletion });
    void this.#sendAll();
  }

  addAll(): void {
    for (const { id } of mapObjects()) this.#list.set(String(id), { id });
    void this.#sendAll();
  }

  /** For newcomers whom everybody hears: each waits for a while, and sends what no one else has sent since. */
  addAllInTurn(): void {
    this.#passed.clear();
    clearTimeout(this.#waiting);
    this.#waiting = setTimeout(() => this.addAll(), Math.random() * longestWait);
  }

  /** The other side has these items as they are here. */
  notePassed(items: readonly MapObject[]): void {
    for (const item of items) this.#passed.set(String(item.id), versionOf(item));
  }

  /** The other side is gone. When it is back, all items are sent. */
  clear(): void {
    clearTimeout(this.#waiting);
    this.#news.clear();
    this.#list.clear();
  }

  async #sendAll(): Promise<void> {
    if (this.#isSending) return;
    this.#isSending = true;
    await null; // the change that is being told comes first
    for (let entry = this.#takeNext(); entry; entry = this.#takeNext()) {
      const { id, isDeletion } = entry;
      await attempt('send-item', () => (isDeletion ? this.#sendDeletion(id) : this.#sendItem(id)));
    }
    this.#isSending = false;
  }

  #takeNext(): Entry | undefined {
    for (const entries of [this.#news, this.#list]) {
      for (const [key, entry] of entries) {
        entries.delete(key);
        return entry;
      }
    }
    return undefined;
  }

  async #sendDeletion(id: ObjectId): Promise<void> {
    const time = itemTombstones.get(id);
    if (time !== null) await this.#send('del', { id, time }); // null: it is back
  }

  async #sendItem(id: ObjectId): Promise<void> {
    const item = findObject(id);
    if (!item || (this.#passed.get(String(id)) ?? -1) >= versionOf(item)) return;
    this.notePassed([item]);
    await this.#send('obj', toSyncObjectRecord(item));
  }
}
