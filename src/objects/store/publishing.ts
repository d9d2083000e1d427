/** Tells the other devices of changes made here. `commitChange` calls this; nobody else needs to. */
import { recordError } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { sendDeleteToTeam, sendObjectToTeam } from './item-hooks';
import type { MapObject } from './map-object';
import { itemTombstones } from './tombstones';

/** Milliseconds of sending at a time, so that thousands of items don't stop the page. */
const sendingTime = 8;

const state = moduleState(() => ({ outgoing: [] as (() => void)[], isSending: false }));

/** Sends in order, once the present change is done: nothing is sent while a record from elsewhere is taken over. */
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

/** Every local change has a later time than the one before and than a deletion, also when the clock went back. */
export function broadcastObjectUpsert(item: MapObject): void {
  const deletedAt = itemTombstones.get(item.id) ?? 0;
  const updatedAt = Math.max(Date.now(), (Number(item.updatedAt) || 0) + 1, deletedAt + 1);
  Object.assign(item, { updatedAt });
  itemTombstones.unbury(item.id);
  sendSoon(() => sendObjectToTeam(item));
}

/** The item may have been changed last by a device whose clock runs ahead: its copies there must stay deleted too. */
export function broadcastObjectDelete({ id, updatedAt }: Pick<MapObject, 'id' | 'updatedAt'>): void {
  itemTombstones.bury(id, Math.max(Date.now(), Number(updatedAt) || 0));
  sendSoon(() => sendDeleteToTeam(id));
}
