/**
 * Which settings this page changed since the store last took them. The journal has them until then: a page that closes
 * right after a change, or whose store fails, loses nothing, and whoever reads or saves the settings next takes over what
 * is left.
 *
 * A change is the path of a setting and its value as JSON. Each overlay's state is a change of its own, so that two
 * pages can switch different overlays.
 */
import { moduleState } from '../module-state';
import { type JournalEntry, openJournal, type Receipts } from '../storage/journal';
import { defaultSettings, type Settings, settings } from './settings';

export type SettingsChanges = Map<string, string>;

const journal = openJournal('quarlith_settings_unsaved.');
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

function readChanges({ content }: JournalEntry): SettingsChanges {
  try {
    const changes: SettingsChanges = new Map(content as [string, string][] | null);
    for (const text of changes.values()) JSON.parse(text);
    return changes;
  } catch {
    return new Map(); // Damaged: better no changes than a page that can't start.
  }
}

/** What earlier pages could not store. */
export const readLeftChanges = journal.readLocal;

/** Puts what the store lacks into the record, and returns the entries that it took over. */
export function applyLeftChanges(
  record: Settings,
  entries: readonly JournalEntry[],
  receipts?: Receipts,
): JournalEntry[] {
  const left = journal.withoutStored(entries, receipts);
  for (const entry of left) applyChanges(record, readChanges(entry));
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
  const entry = changes.size > 0 ? journal.add([...changes]) : null;
  if (entry && !entry.isLocal) return false;
  state.entryKey = entry?.key ?? null;
  if (before) void journal.remove(before);
  return true;
}

/** Before the changes that are left are read. */
export const restoreLeftChanges = journal.restoreLocal;

/** Forgets the entries that the store has. */
export const removeStoredChanges = journal.removeStored;

export function markSaved(saved: SettingsChanges, receipts: Receipts): void {
  const values = listValues(settings);
  for (const [path, text] of saved) {
    if (text === removed && !values.has(path)) state.known.delete(path);
    else state.known.set(path, text);
    if ((values.get(path) ?? removed) === text) state.unsaved.delete(path);
  }
  keepUnsavedChanges();
  void journal.removeStored(receipts);
}
