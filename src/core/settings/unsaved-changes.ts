/**
 * Which settings this page changed since the store last took them. They are also kept in local storage, which is
 * written at once: a page that closes right after a change, or whose store fails, loses nothing. A small database has them
 * also when the browser is killed. Whoever reads or saves the settings next takes over what is left.
 *
 * A change is the path of a setting and its value as JSON. Each overlay's state is a change of its own, so that two
 * pages can switch different overlays.
 */
import { attempt } from '../error-log';
import { moduleState } from '../module-state';
import { type JournalEntry, openJournal, type Receipts } from '../storage/journal';
import { partingStore } from '../storage/key-value-store';
import { localKeys, readLocalText, writeLocalText } from '../storage/local-text';
import { defaultSettings, type Settings, settings } from './settings';

export type SettingsChanges = Map<string, string>;

const keyPrefix = 'quarlith_settings_unsaved.';
const journal = openJournal(keyPrefix);
const overlayPath = 'overlayState/';
const removed = 'null';

function listValues({ overlayState, ...others }: Settings): SettingsChanges {
  const overlays = Object.entries(overlayState ?? {}).map(([key, entry]) => [overlayPath + key, entry] as const);
  const values = [...Object.entries(others), ...overlays].filter(([, value]) => value !== undefined);
  return new Map(values.map(([path, value]) => [path, JSON.stringify(value)]));
}

const state = moduleState(() => ({
  /** The entry with all that is unsaved. */
  entryKey: null as string | null,
  known: listValues(defaultSettings()),
  unsaved: new Set<string>(),
}));

export function applyChanges(record: Settings, changes: SettingsChanges): void {
  for (const [path, text] of changes) {
    const value = JSON.parse(text);
    if (!path.startsWith(overlayPath)) Object.assign(record, { [path]: value });
    else if (value) record.overlayState[path.slice(overlayPath.length)] = value;
    else delete record.overlayState[path.slice(overlayPath.length)];
  }
}

/** From here on, only what differs from the present settings is a change. Changes noted before stay. */
export function trackChangesFromHere(): void {
  state.known = listValues(settings);
}

function readChanges(key: string): SettingsChanges {
  try {
    const changes: SettingsChanges = new Map(JSON.parse(readLocalText(key) ?? '[]'));
    for (const text of changes.values()) JSON.parse(text);
    return changes;
  } catch {
    return new Map(); // Damaged: better no changes than a page that can't start.
  }
}

/** What earlier pages could not store, by the key of its entry. */
export type LeftChanges = Map<string, SettingsChanges>;

export const readLeftChanges = (): LeftChanges => new Map(localKeys(keyPrefix).map((key) => [key, readChanges(key)]));

/** Puts what the store lacks into the record, and returns the entries that it took over. */
export function applyLeftChanges(record: Settings, changes: LeftChanges, receipts?: Receipts): JournalEntry[] {
  const left = journal.listOthers(receipts, [...changes.keys()]);
  for (const { key } of left) applyChanges(record, changes.get(key) as SettingsChanges);
  return left;
}

/** The receipts for a record that holds these entries, and all that this page has changed so far. */
export const signChanges = (receipts: Receipts | undefined, left: readonly JournalEntry[]): Receipts =>
  journal.sign(receipts, left, journal.last());

export function listUnsavedChanges(): SettingsChanges {
  const values = listValues(settings);
  for (const path of new Set([...values.keys(), ...state.known.keys()])) {
    if (values.get(path) !== state.known.get(path)) state.unsaved.add(path);
  }
  return new Map([...state.unsaved].map((path) => [path, values.get(path) ?? removed]));
}

/** Tells whether the changes are safe in local storage until the store has them. */
export function keepUnsavedChanges(): boolean {
  const changes = listUnsavedChanges();
  const before = state.entryKey;
  const key = changes.size > 0 ? journal.nextKey() : null;
  const text = JSON.stringify([...changes]);
  if (key && !writeLocalText(key, text)) return false;
  if (before) writeLocalText(before, null);
  state.entryKey = key;
  void attempt('keep-settings', () =>
    partingStore.runStep(async ({ put, remove }) => {
      await Promise.all([key && put(key, text), before && remove(before)]);
    }),
  );
  return true;
}

/** Puts entries back into local storage that a killed browser had not written to the disk yet. */
export async function restoreLeftChanges(): Promise<void> {
  const kept = (await partingStore.keys()).filter((key) => key.startsWith(keyPrefix));
  for (const key of kept) if (readLocalText(key) === null) writeLocalText(key, await partingStore.getItem<string>(key));
}

/** Forgets the entries that the store has. After `restoreLeftChanges`, local storage lists them all. */
export async function removeSignedChanges(receipts: Receipts = {}): Promise<void> {
  for (const key of journal.listSigned(receipts, localKeys(keyPrefix))) {
    writeLocalText(key, null);
    await partingStore.removeItem(key);
  }
}

export function markSaved(saved: SettingsChanges, receipts: Receipts): void {
  const values = listValues(settings);
  for (const [path, text] of saved) {
    if (text === removed && !values.has(path)) state.known.delete(path);
    else state.known.set(path, text);
    if ((values.get(path) ?? removed) === text) state.unsaved.delete(path);
  }
  for (const key of journal.listSigned(receipts, localKeys(keyPrefix))) writeLocalText(key, null);
  keepUnsavedChanges();
}
