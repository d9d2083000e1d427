/**
 * Map items on their way to the TAK links, a few at a time, so that thousands flood no channel and don't stop the page.
 * Each is written when its turn comes: what changes while it waits is sent once.
 */
import { attempt, recordError } from '../../core/error-log';
import { createListeners } from '../../core/listeners';
import { moduleState } from '../../core/module-state';
import { kvStore } from '../../core/storage/key-value-store';
import { wait } from '../../core/timing';
import { buildCotDeleteXml, itemUid, objectCotXml } from '../../exchange/cot/write-item';
import type { ObjectId } from '../../objects/store/map-object';
import { findObject, mapObjects } from '../../objects/store/object-store';
import { isFromTak } from '../../objects/store/own-tak-ids';
import { itemTombstones } from '../../objects/store/tombstones';
import { isCotLinkOpen, linkOpenings, relayCotToTakLinks, type TeamLink } from '../links/link-list';
import { ownTakFields, ownTakUid } from './own-tak';

const batch = 8;
const batchGap = 40; // ms
/** What is sent within this time can be lost with the link. */
const settlingTime = 120_000; // ms

/** When the turn of a change has come. */
export const itemTurns = createListeners<[id: ObjectId, isDeletion: boolean]>('item-turn');

/** A link that carries CoT events, or one device on it. That is `isDirect`, and gets items whole. */
export type CotCarrier = Pick<Required<TeamLink>, 'status' | 'sendCot'> & { isDirect?: true };

/** Without a link it's for all. */
type Entry = { id: ObjectId; isDeletion: boolean; link?: CotCarrier };

const state = moduleState(() => ({
  /** What has changed here, and then what is for one link alone. */
  changes: new Map<string, Entry>(),
  lists: new Map<CotCarrier, Map<string, Entry>>(),
  /** By place. */
  greetedAt: new Map<string, number>(),
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
}));

function queueChange(id: ObjectId, isDeletion: boolean): void {
  if (isDeletion && isFromTak(id)) return;
  state.changes.delete(String(id)); // it goes to the end
  state.changes.set(String(id), { id, isDeletion });
  sendLater();
}

/** To one link alone, without what TAK devices have from others of their kind. */
export function sendItemEvents(link: CotCarrier, items: readonly { id: ObjectId }[], isDeletion = false): void {
  const list = state.lists.get(link) ?? new Map<string, Entry>();
  for (const { id } of items) if (!isFromTak(id)) list.set(String(id), { id, isDeletion, link });
  state.lists.set(link, list);
  sendLater();
}

export const sendAllItemEvents = (link: CotCarrier): void => sendItemEvents(link, mapObjects());

function sendLater(): void {
  state.timer ??= setTimeout(sendBatch, 0);
}

function takeNext(): Entry | undefined {
  for (const entries of [state.changes, ...state.lists.values()]) {
    for (const [key, entry] of entries) {
      entries.delete(key);
      return entry;
    }
  }
  return undefined;
}

function sendBatch(): void {
  state.timer = undefined;
  for (let sent = 0; sent < batch; sent++) {
    const entry = takeNext();
    if (!entry) return;
    try {
      send(entry);
    } catch (error) {
      recordError(error, 'send-item-event');
    }
  }
  state.timer = setTimeout(sendBatch, batchGap);
}

function send({ id, isDeletion, link }: Entry): void {
  if (link ? link.status() !== 'open' : !isCotLinkOpen()) return;
  if (isDeletion && findObject(id)) return; // it's back
  const event = isDeletion ? deletionEvent(id) : itemEvent(id, Boolean(link?.isDirect));
  if (!event) return;
  if (link) {
    link.sendCot(event);
    return;
  }
  relayCotToTakLinks(event);
  itemTurns.tell(id, isDeletion);
}

export const deletionEvent = (id: ObjectId): string =>
  buildCotDeleteXml(itemUid({ id, takUid: null }, ownTakUid()), Date.now(), id, itemTombstones.get(id) ?? undefined);

/** Null for what is gone, or isn't shown to others. `isDirect`: for one device alone. */
export function itemEvent(id: ObjectId, isDirect: boolean): string | null {
  const item = findObject(id);
  const { uid: selfUid, callsign } = ownTakFields();
  return item ? objectCotXml(item, isDirect, { selfUid, callsign }) : null;
}

/** For each link that carries CoT events. Several share one queue, in which a change waits once. */
export const itemSenders: Pick<TeamLink, 'sendItem' | 'sendDeletion'> = {
  sendItem: (id) => queueChange(id, false),
  sendDeletion: (id) => queueChange(id, true),
};

type ItemLink = TeamLink & Required<Pick<TeamLink, 'place' | 'sendCot'>>;

const carriesItems = (link: TeamLink): link is ItemLink => Boolean(link.place && link.sendCot && link.sendItem);

linkOpenings.add((link) => {
  if (!carriesItems(link)) return;
  sendAllItemEvents(link);
  void attempt('tak-deletions', () => sendMissedDeletions(link));
});

/**
 * TAK devices keep a marker for a year. So they hear of what has been deleted since this device last greeted them. At the
 * first time that is nothing: they may have kept older items on purpose.
 */
async function sendMissedDeletions(link: ItemLink): Promise<void> {
  const place = link.place();
  const greetedAt = Date.now();
  state.greetedAt.set(place, greetedAt);
  const key = `quarlith_tak_deletions:${place}`;
  const deletions = itemTombstones.entries();
  const told = await kvStore.getItem<typeof deletions>(key);
  if (told) {
    const known = new Map(told);
    const missed = deletions.flatMap(([id, time]) => (known.get(id) === time ? [] : { id }));
    sendItemEvents(link, missed, true);
    await wait(settlingTime);
    if (greetedAt !== state.greetedAt.get(place) || link.status() !== 'open') return;
  }
  await kvStore.setItem(key, deletions);
}
