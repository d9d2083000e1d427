/**
 * Which settings this page changed since the store last took them. They are also kept in local storage, which is
 * written at once: a page that closes right after a change, or whose store fails, loses nothing. Each page has a key of
 * its own there, since two pages that write one key undo each other.
 *
 * A change is the path of a setting and its value as JSON. Each overlay's state is a change of its own, so that two
 * pages can switch different overlays.
 */
import { moduleState } from '../module-state';
import { readLocalText, writeLocalText } from '../storage/local-text';
import { defaultSettings, type Settings, settings } from './settings';

export type SettingsChanges = Map<string, string>;

const keyPrefix = 'quarlith_settings_unsaved.';
const overlayPath = 'overlayState/';
const removed = 'null';

function listValues({ overlayState, ...others }: Settings): SettingsChanges {
  const overlays = Object.entries(overlayState ?? {}).map(([key, entry]) => [overlayPath + key, entry] as const);
  const values = [...Object.entries(others), ...overlays].filter(([, value]) => value !== undefined);
  return new Map(values.map(([path, value]) => [path, JSON.stringify(value)]));
}

const state = moduleState(() => ({
  /** In the order of time. */
  storageKey: keyPrefix + Date.now() + Math.random().toFixed(9).slice(1),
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

function listOtherKeys(): string[] {
  try {
    return Object.keys(localStorage)
      .filter((key) => key.startsWith(keyPrefix) && key !== state.storageKey)
      .sort();
  } catch {
    return []; // Without local storage nothing was kept.
  }
}

/** Takes up what earlier pages could not store. */
export function recallChanges(): void {
  const keys = listOtherKeys();
  for (const key of keys) {
    const changes = readChanges(key);
    applyChanges(settings, changes);
    for (const path of changes.keys()) state.unsaved.add(path);
  }
  if (keys.length > 0 && keepUnsavedChanges()) for (const key of keys) writeLocalText(key, null);
}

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
  return writeLocalText(state.storageKey, changes.size > 0 ? JSON.stringify([...changes]) : null);
}

export function markSaved(saved: SettingsChanges): void {
  const values = listValues(settings);
  for (const [path, text] of saved) {
    if (text === removed && !values.has(path)) state.known.delete(path);
    else state.known.set(path, text);
    if ((values.get(path) ?? removed) === text) state.unsaved.delete(path);
  }
  keepUnsavedChanges();
}
