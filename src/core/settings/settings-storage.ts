/**
 * Loads and saves the settings. The store holds the whole record; a save puts this page's own changes into it, so that
 * neither a failed read nor a second page can undo what is stored. A mirror in local storage lets the next start open
 * the map before the store answers.
 */
import { timeBootPhase, timeBootPhaseSync } from '../boot-trace';
import { attempt, recordError } from '../error-log';
import { translateText } from '../i18n/translation';
import { isRecord } from '../is-record';
import { moduleState } from '../module-state';
import type { Receipts } from '../storage/journal';
import { kvStore, type StoreStep } from '../storage/key-value-store';
import { saveMakingRoom } from '../storage/make-room';
import { clearUnsaved, markUnsaved } from '../storage/unsaved';
import { type Settings, settings } from './settings';
import { migrateSettings } from './settings-migration';
import { repairSettings } from './settings-repair';
import {
  applyChanges,
  applyLeftChanges,
  keepUnsavedChanges,
  listUnsavedChanges,
  markSaved,
  readLeftChanges,
  removeStoredChanges,
  restoreLeftChanges,
  signChanges,
  trackChangesFromHere,
} from './unsaved-changes';

const storeKey = 'quarlith_settings';
const receiptsKey = 'quarlith_settings_receipts';
export const mirrorKey = 'quarlith_settings_mirror';
const mirrorLimit = 65_536; // characters

const state = moduleState(() => ({
  load: null as Promise<void> | null,
  lastSave: Promise.resolve(),
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
}));

export function readSettingsMirror(storage?: Storage): Partial<Settings> | null {
  try {
    const text = (storage ?? localStorage).getItem(mirrorKey);
    if (!text || text.length > mirrorLimit) return null;
    const record = JSON.parse(text);
    return isRecord(record) ? record : null;
  } catch {
    return null; // Without a mirror, start-up waits for the store.
  }
}

/** A record that is too large leaves no mirror. */
export function writeSettingsMirror(record: Settings, storage?: Storage): boolean {
  try {
    const target = storage ?? localStorage;
    const text = JSON.stringify(record);
    if (text.length <= mirrorLimit) target.setItem(mirrorKey, text);
    else target.removeItem(mirrorKey);
    return text.length <= mirrorLimit;
  } catch {
    return false;
  }
}

/** Start-up's first look at the settings. Tells whether there was a mirror. */
export function applySettingsMirror(): boolean {
  const mirror = readSettingsMirror();
  if (!mirror) return false;
  Object.assign(settings, mirror);
  applyLeftChanges(settings, readLeftChanges());
  repairSettings(settings);
  trackChangesFromHere();
  return true;
}

type Stored = { record: object | null; receipts?: Receipts };

async function readSettings(step: StoreStep): Promise<Stored> {
  const [record, receipts] = await Promise.all([step.get(storeKey), step.get<Receipts>(receiptsKey)]);
  return { record: isRecord(record) ? record : null, receipts: isRecord(receipts) ? receipts : undefined };
}

/** Undefined when the store could not be read. */
async function readStored(): Promise<Stored | undefined> {
  try {
    return await kvStore.runStep(readSettings, 'readonly');
  } catch (error) {
    console.warn('[settings] read failed', error);
  }
}

export async function loadSettings(): Promise<void> {
  // Before the store: another page that starts now takes the changes from here once it has stored them.
  await attempt('restore-settings', restoreLeftChanges);
  const leftChanges = readLeftChanges();
  const stored = await timeBootPhase('settings:read', readStored);
  const changes = listUnsavedChanges();
  const isMigrated = timeBootPhaseSync('settings:migrate', () => migrateSettings(settings, stored?.record ?? null));
  const left = applyLeftChanges(settings, leftChanges, stored?.receipts);
  repairSettings(settings);
  trackChangesFromHere();
  applyChanges(settings, changes);
  // What could not be read must not be overwritten: only the next change is saved, into what the store then holds.
  if (stored === undefined) return;
  void attempt('restore-settings', () => removeStoredChanges(stored.receipts));
  writeSettingsMirror(settings);
  if (isMigrated || changes.size + left.length > 0) scheduleSettingsSave();
}

/** Saves wait for this load. */
export function startSettingsLoad(): Promise<void> {
  state.load = loadSettings();
  return state.load;
}

/** The running or finished load; null before start-up begins it. */
export const settingsLoad = (): Promise<void> | null => state.load;

async function writeSettings(): Promise<void> {
  try {
    const saved = await saveMakingRoom(() =>
      kvStore.runStep(async (step) => {
        const stored = await readSettings(step);
        const changes = listUnsavedChanges();
        const record = structuredClone(settings);
        migrateSettings(record, stored.record);
        const left = applyLeftChanges(record, readLeftChanges(), stored.receipts);
        applyChanges(record, changes);
        const receipts = signChanges(stored.receipts, left);
        await Promise.all([step.put(storeKey, record), step.put(receiptsKey, receipts)]);
        return { record, changes, receipts };
      }, 'lasting'),
    );
    markSaved(saved.changes, saved.receipts);
    writeSettingsMirror(saved.record);
    clearUnsaved('settings');
  } catch (error) {
    console.warn('[settings] save failed', error);
    recordError(error, 'save-settings');
    const message = translateText('Your settings could not be stored: the device’s storage may be full.');
    markUnsaved('settings', message, saveSettings);
  }
}

/** Never rejects: the settings in memory go on, and local storage keeps what the store didn't take. */
export function saveSettings(): Promise<void> {
  clearTimeout(state.timer);
  keepUnsavedChanges();
  state.lastSave = Promise.allSettled([state.load, state.lastSave]).then(writeSettings);
  return state.lastSave;
}

/** For settings that change many times in a row, such as a slider's. */
export function scheduleSettingsSave(): void {
  clearTimeout(state.timer);
  if (keepUnsavedChanges()) state.timer = setTimeout(saveSettings, 400);
  else void saveSettings();
}
