/** Gives changes made here their times and tells of them, and sends them to other devices without stopping the page. */
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { tellItems } from './item-feed';
import type { MapObject } from './map-object';
import { itemTombstones } from './tombstones';

/** Milliseconds of sending at a time, so that thousands of items don't stop the page. */
const sendingTime = 8;

const state = moduleState(() => ({ outgoing: [] as (() => void)[], isSending: false }));

/** For listeners of `itemFeed`: sends in order, once the present change is done. */
export function sendSoon(message: () => void): void {
  state.outgoing.push(message);
  if (state.isSending) return;
  state.isSending = true;
  queueMicrotask(sendWaiting);
}

function sendWaiting(): void {
  const end = performance.now() + sendingTime;
  let sent = 0;
  while (sent < state.outgoing.length && performance.now() < end) {
    try {
      state.outgoing[sent++]();
    } catch (error) {
      recordError(error, 'publish-map-items');
    }
  }
  state.outgoing.splice(0, sent);
  state.isSending = state.outgoing.length > 0;
  if (state.isSending) setTimeout(sendWaiting);
}

/** The time of a deletion made now. The last change can come from a device whose clock runs ahead: it is gone all the same. */
export const deletionOf = ({ id, updatedAt }: Pick<MapObject, 'id' | 'updatedAt'>) => ({
  id,
  time: Math.max(Date.now(), Number(updatedAt) || 0),
});

/** Every change has a later time than the one before and than a deletion, also when the clock went back. */
function renewTime(item: MapObject): void {
  const deletedAt = itemTombstones.get(item.id) ?? 0;
  const updatedAt = Math.max(Date.now(), (Number(item.updatedAt) || 0) + 1, deletedAt + 1);
  Object.assign(item, { updatedAt });
  itemTombstones.unbury(item.id);
}

/** With `isOwn` others don't see the change: the items keep their times. */
export type OwnChange = { changed?: readonly MapObject[]; removed?: readonly MapObject[]; isOwn?: boolean };

/** Tells of a change that was made here. */
export function publishChange({ changed = [], removed = [], isOwn = false }: OwnChange): void {
  if (!isOwn) changed.forEach(renewTime);
  const deletions = removed.map(deletionOf).map(({ id, time }) => ({ id, time: itemTombstones.bury(id, time) }));
  tellItems({ changed, removed: deletions, isOwn });
}
