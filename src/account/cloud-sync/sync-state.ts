/**
 * What this device and the account service have last agreed on. It may be older than the stored items, never newer: what
 * it says of an item that the device then lacks, or has as an older copy, would spread that copy to all devices.
 */

export type KnownItem = {
  /** The version. */
  v: number;
  /** The hash of the item here at that version. Empty when the item here was another one, which is to be sent. */
  h: string;
  /** The time of the item here, where the version is later: what others don't see leaves it as it is. */
  t?: number;
  /** Whether the item is deleted. */
  dead?: boolean;
  /** Whether the user has hidden it here since, or put it into a folder: members of the team don't hear of that. */
  own?: boolean;
};

export type CloudSyncState = {
  user: string | null;
  /** The place in the account's list of changes, in the service's words. */
  cursor: string;
  known: Map<string, KnownItem>;
  /** The database that the items were in: with another one, the state says nothing about them. */
  store: string;
};

export const freshState = (store: string, user: string | null = null): CloudSyncState => ({
  user,
  cursor: '0',
  known: new Map(),
  store,
});

const isKnownItem = (value: unknown): value is KnownItem => {
  const { v, h } = (value ?? {}) as Partial<KnownItem>;
  return Number.isFinite(v) && typeof h === 'string';
};

/** A fresh state for a text that is damaged, or was written with another database. */
export function readSyncState(text: string | null, store: string): CloudSyncState {
  try {
    const { user, cursor, known, store: writtenWith } = JSON.parse(text ?? '{}');
    if (writtenWith !== store || typeof user !== 'string' || typeof cursor !== 'string') return freshState(store);
    const entries = Object.entries(known);
    return entries.every(([, item]) => isKnownItem(item))
      ? { user, cursor, known: new Map(entries as [string, KnownItem][]), store }
      : freshState(store);
  } catch {
    return freshState(store);
  }
}

export const writeSyncState = ({ known, ...state }: CloudSyncState): string =>
  JSON.stringify({ ...state, known: Object.fromEntries(known) });
