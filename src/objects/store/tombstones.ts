/** The ids of deleted items, so that older copies from elsewhere don't bring them back. */
import { moduleState } from '../../core/module-state';
import { readLocalText, writeLocalText } from '../../core/storage/local-text';
import type { ObjectId } from './map-object';

export const tombstonesKey = 'quarl_tombstones_v1';
const lifetime = 120 * 24 * 60 * 60 * 1000;

function readStored(): Map<string, number> {
  try {
    const stored: unknown = JSON.parse(readLocalText(tombstonesKey) ?? '{}');
    if (!stored || typeof stored !== 'object' || Array.isArray(stored)) return new Map();
    return new Map(Object.entries(stored).filter(([, time]) => Number.isFinite(time)));
  } catch {
    return new Map(); // Damaged text counts as empty.
  }
}

const state = moduleState(() => ({ times: undefined as Map<string, number> | undefined, isSavePending: false }));

function times(): Map<string, number> {
  if (!state.times) {
    state.times = readStored();
    prune();
  }
  return state.times;
}

/** One write for all items that are deleted together. */
function save(): void {
  if (state.isSavePending) return;
  state.isSavePending = true;
  queueMicrotask(() => {
    state.isSavePending = false;
    // When the storage is full, the deletions hold until the page is closed.
    writeLocalText(tombstonesKey, JSON.stringify(Object.fromEntries(times())));
  });
}

function prune(): void {
  const oldest = Date.now() - lifetime;
  const expired = [...times()].filter(([, time]) => time <= oldest);
  for (const [id] of expired) times().delete(id);
  if (expired.length > 0) save();
}

const get = (id: ObjectId): number | null => times().get(String(id)) ?? null;

export const itemTombstones = {
  prune,
  get,

  /** Another page has stored deletions. */
  reread(): void {
    state.times = undefined;
  },

  /** Keeps the later of this time and one that is already known, and returns it. */
  bury(id: ObjectId, time: unknown = Date.now()): number {
    const deletedAt = Math.max(Number.isFinite(time) ? Number(time) : Date.now(), get(id) ?? 0);
    times().set(String(id), deletedAt);
    save();
    return deletedAt;
  },

  unbury(id: ObjectId): void {
    if (times().delete(String(id))) save();
  },

  /** Whether a copy of the item that was changed at this time is older than its deletion. */
  blocks(id: ObjectId, updatedAt: unknown): boolean {
    const deletedAt = get(id);
    return deletedAt !== null && (Number(updatedAt) || 0) <= deletedAt;
  },

  entries: (): [id: string, time: number][] => [...times()],
};
