/**
 * The items on their way to a session, in small portions, so that positions and chat go in between. Each is read when its
 * turn comes: what changes while it waits is sent once.
 */
import { recordError } from '../../core/error-log';
import type { MapObject, ObjectId } from '../../objects/store/map-object';
import { pickFields } from '../../objects/store/object-fields';
import { findObject, mapObjects } from '../../objects/store/object-store';
import { itemTombstones } from '../../objects/store/tombstones';
import type { SessionChannel } from '../links/session-channel';

/** Without `to` it's for everybody. */
type Entry = { id: ObjectId; isDeletion?: boolean; to?: string };

const portion = 50;
/** Milliseconds within which one of those who have an item sends it to a newcomer. */
const longestWait = 3000;

export const toSyncObjectRecord = (item: MapObject): Partial<MapObject> => ({
  ...pickFields(item, 'peers'),
  syncedAt: Date.now(),
});

export class ItemQueue {
  /** What has just changed goes before the long list for a newcomer. */
  #news = new Map<string, Entry>();
  #list = new Map<string, Entry>();
  /** Which version of which item everybody has been sent, by anybody, since the last newcomer came. */
  #passed = new Map<string, number>();
  #waiting: ReturnType<typeof setTimeout> | undefined;
  #isSending = false;
  readonly #channel: Pick<SessionChannel, 'send' | 'hasRoom'>;

  constructor(channel: Pick<SessionChannel, 'send' | 'hasRoom'>) {
    this.#channel = channel;
  }

  add(id: ObjectId, isDeletion = false): void {
    this.#news.delete(String(id)); // it goes to the end
    this.#news.set(String(id), { id, isDeletion });
    void this.#sendAll();
  }

  addAll(to?: string): void {
    for (const { id } of mapObjects()) this.#list.set(JSON.stringify([id, to]), { id, to });
    void this.#sendAll();
  }

  /** For newcomers whom everybody hears: each waits for a while, and sends what no one else has sent since. */
  addAllInTurn(): void {
    this.#passed.clear();
    clearTimeout(this.#waiting);
    this.#waiting = setTimeout(() => this.addAll(), Math.random() * longestWait);
  }

  /** Everybody has been sent these items as they are here. */
  notePassed(items: readonly MapObject[]): void {
    for (const { id, updatedAt } of items) this.#passed.set(String(id), Number(updatedAt) || 0);
  }

  /** The link is closed. When it opens again, all items are sent. */
  clear(): void {
    clearTimeout(this.#waiting);
    this.#news.clear();
    this.#list.clear();
  }

  async #sendAll(): Promise<void> {
    if (this.#isSending) return;
    this.#isSending = true;
    await null; // the change that is being told comes first
    while (this.#news.size + this.#list.size > 0) {
      for (let sent = 0; sent < portion; ) {
        const entry = this.#takeNext();
        if (!entry) break;
        if (this.#send(entry)) sent++;
      }
      await this.#channel.hasRoom();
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

  /** False when there was nothing to send. */
  #send({ id, isDeletion, to }: Entry): boolean {
    if (isDeletion) {
      const time = itemTombstones.get(id);
      return time !== null && this.#channel.send('del', { id, time }, to); // null: it is back
    }
    const item = findObject(id);
    const version = Number(item?.updatedAt) || 0;
    if (!item || (!to && (this.#passed.get(String(id)) ?? -1) >= version)) return false;
    try {
      if (!to) this.notePassed([item]);
      return this.#channel.send('obj', toSyncObjectRecord(item), to);
    } catch (error) {
      recordError(error, 'send-item');
      return false;
    }
  }
}
