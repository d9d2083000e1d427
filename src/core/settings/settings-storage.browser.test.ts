/*
 * Plays the lives of pages against the settings storage: they start, change something, save, fail
 * or close. `reload` drops the state in memory but leaves local storage and both stores alone, so
 * a value that survives it must have been written somewhere. Timeouts are faked, so a scheduled
 * save doesn't run by itself; tests call `saveSettings` where they want one. Store failures are
 * staged by making a single `runStep` reject.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { resetModuleState } from '../module-state';
import { kvStore, partingStore } from '../storage/key-value-store';
import { unsavedMessages } from '../storage/unsaved';
import { defaultSettings, type Settings, settings } from './settings';
import {
  applySettingsMirror,
  readSettingsMirror,
  saveSettings,
  scheduleSettingsSave,
  startSettingsLoad,
  writeSettingsMirror,
} from './settings-storage';

const key = 'quarlith_settings';
const readStored = () => kvStore.getItem<Settings>(key);
/**
 * With both marks set, the migration leaves the labels alone.
 */
const labelsChosen = { _mLabelsOptIn: 1, _mLabelsOn: 1 };

/** Forgets everything in memory, as a reload does, and starts again. */
async function reload(): Promise<void> {
  // The save that the closed page had scheduled must not run in the next one.
  vi.clearAllTimers();
  resetModuleState();
  applySettingsMirror();
  await startSettingsLoad();
}

/**
 * Only the next `runStep` rejects, so call this right before the read or save that is meant to
 * fail.
 */
const failOnce = () => vi.spyOn(kvStore, 'runStep').mockRejectedValueOnce(new Error('no store today'));

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  localStorage.clear();
  await kvStore.clear();
  await partingStore.clear();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

test('a first start stores the defaults, and their mirror', async () => {
  await startSettingsLoad();
  // The load has scheduled a save because the migration added the label marks, but its timer is
  // fake. This call takes its place.
  await saveSettings();
  const expected = { ...defaultSettings(), ...labelsChosen };
  expect(await readStored()).toEqual(expected);
  expect(readSettingsMirror()).toEqual(expected);
});

test('the stored record wins over an outdated mirror', async () => {
  await kvStore.setItem(key, { ...defaultSettings(), ...labelsChosen, mapTitle: 'stored' });
  writeSettingsMirror({ ...defaultSettings(), mapTitle: 'mirrored', distUnit: 'metric' });
  await reload();
  // 'metric' came from the mirror and counts as known, not as a change of this page, so the stored
  // 'imperial' replaces it.
  expect(settings).toMatchObject({ mapTitle: 'stored', distUnit: 'imperial' });
});

test('values that are no choices are put right before anything uses them; the page head knows theme and accent', async () => {
  localStorage.setItem('quarlith_accent', 'teal');
  localStorage.setItem('quarlith_theme', 'dark');
  const odd = { areaUnit: 'hides', bearingUnit: 7, northRef: '', mapBrightness: 'dim', accent: 'pink', theme: 'neon' };
  const usable = {
    areaUnit: 'auto',
    bearingUnit: 'deg',
    northRef: 'true',
    mapBrightness: 50,
    accent: 'teal',
    theme: 'dark',
  };
  writeSettingsMirror({ ...defaultSettings(), ...odd } as never);
  applySettingsMirror();
  expect(settings).toMatchObject(usable);
  // The same values once more, now by way of the store instead of the mirror.
  await kvStore.setItem(key, odd);
  await reload();
  expect(settings).toMatchObject(usable);
});

test('a change made while the settings load is kept, and saved into what was stored', async () => {
  await kvStore.setItem(key, { mapTitle: 'stored', theme: 'dark' });
  const load = startSettingsLoad();
  // Differs from the default 'system', so it is a change of this page. The load lays the stored
  // 'dark' over it and then puts 'light' back.
  settings.theme = 'light';
  // Waits for the running load before it writes.
  const save = saveSettings();
  await load;
  expect(settings).toMatchObject({ mapTitle: 'stored', theme: 'light' });
  await save;
  expect(await readStored()).toMatchObject({ mapTitle: 'stored', theme: 'light' });
});

test('a failed read overwrites nothing; the next change is put into the stored record', async () => {
  await kvStore.setItem(key, { mapTitle: 'stored', overlayState: { hillshade: { on: true } } });
  failOnce();
  await startSettingsLoad();
  // Would fire a save if the failed load had scheduled one. The stored record must come out
  // without even the defaults added.
  vi.runAllTimers();
  expect(await readStored()).toEqual({ mapTitle: 'stored', overlayState: { hillshade: { on: true } } });
  expect(readSettingsMirror()).toBeNull();

  // The one change is this overlay's path. The save reads the store again, so the title and
  // `hillshade`, which this page never saw, stay.
  settings.overlayState.publiclands = { on: true };
  await saveSettings();
  expect(await readStored()).toMatchObject({
    mapTitle: 'stored',
    overlayState: { hillshade: { on: true }, publiclands: { on: true } },
  });
});

test('two pages keep each other’s changes', async () => {
  await startSettingsLoad();
  settings.overlayState = { hillshade: { on: true }, snowPistes: { on: true } };
  await saveSettings();
  // Stands for the other page, which writes to the store behind this one's back.
  await kvStore.updateItem<Settings>(key, (stored) => ({
    ...(stored as Settings),
    distUnit: 'metric',
    overlayState: { ...stored?.overlayState, 'base:osm': { on: true } },
  }));

  settings.theme = 'dark';
  // A deleted overlay is noted as a removal. Without that, the merge with the stored record would
  // bring it back.
  delete settings.overlayState.snowPistes;
  await saveSettings();
  const expected = {
    distUnit: 'metric',
    theme: 'dark',
    overlayState: { hillshade: { on: true }, 'base:osm': { on: true } },
  };
  expect(await readStored()).toMatchObject(expected);
  expect((await readStored())?.overlayState).not.toHaveProperty('snowPistes');
  // The mirror is written from the merged record, so it has the other page's 'metric' too.
  expect(readSettingsMirror()).toMatchObject(expected);
});

test('a page that closes right after a change loses nothing', async () => {
  await startSettingsLoad();
  await saveSettings();
  settings.mapBrightness = 80;
  // Writes the change to the journal at once and leaves the save to a timer, which `reload`
  // clears. The 80 can then come from the journal alone.
  scheduleSettingsSave();
  await reload();
  expect(settings.mapBrightness).toBe(80);
  await saveSettings();
  expect((await readStored())?.mapBrightness).toBe(80);
});

test('what a full store refuses comes back at the next start, and a later choice replaces it', async () => {
  await startSettingsLoad();
  failOnce();
  settings.mapTitle = 'refused';
  await saveSettings();
  expect(console.warn).toHaveBeenCalledWith('[settings] save failed', expect.anything());
  expect(unsavedMessages()).toHaveLength(1);
  // A save that succeeds withdraws the message of the one that failed.
  await saveSettings();
  expect(unsavedMessages()).toEqual([]);
  failOnce();
  settings.mapTitle = 'refused again';
  await saveSettings();

  await reload();
  expect(settings.mapTitle).toBe('refused again');
  settings.mapTitle = 'Untitled Map'; // back to what the store holds
  await saveSettings();
  await reload();
  expect(settings.mapTitle).toBe('Untitled Map');
  // The journal's keys contain 'unsaved'. An entry left here could bring the refused title back.
  expect(Object.keys(localStorage).filter((name) => name.includes('unsaved'))).toEqual([]);
});

test('a killed browser that has not written its local storage loses no change', async () => {
  await startSettingsLoad();
  settings.theme = 'light';
  scheduleSettingsSave();
  // Nothing hands out a promise for this write, so the loop asks until the entry is there.
  while ((await partingStore.keys()).length === 0); // written before the settings are saved
  // Now the copy in `partingStore` is the only one that still holds 'light'.
  localStorage.clear();
  await reload();
  expect(settings.theme).toBe('light');
  await saveSettings();
  await reload();
  // Entries are removed without anyone waiting for it, so the check has to be repeated.
  await vi.waitFor(async () => expect(await partingStore.keys()).toEqual([]));
});

test('a killed browser that brings back old entries does not bring back old settings', async () => {
  await startSettingsLoad();
  settings.theme = 'light';
  scheduleSettingsSave();
  // Holds the journal entry for 'light', which the saves below make obsolete.
  const old = { ...localStorage };
  await saveSettings();
  settings.theme = 'dark';
  await saveSettings();
  localStorage.clear();
  Object.assign(localStorage, old);
  // The receipts stored beside the record show that the old entry was already taken in, so it is
  // not applied over 'dark'.
  await reload();
  expect(settings.theme).toBe('dark');
});

test('a change that another page stores while this one starts is not missed', async () => {
  await startSettingsLoad();
  await saveSettings();
  settings.theme = 'light';
  scheduleSettingsSave();
  const { runStep } = kvStore;
  // Reads first and clears the journal afterwards, as if another page had stored the change just
  // after this read. What was read lacks 'light', which survives because the load looks at the
  // journal before it asks the store.
  vi.spyOn(kvStore, 'runStep').mockImplementationOnce(async (...step) => {
    const read = await runStep(...step);
    for (const name of Object.keys(localStorage)) if (name.includes('unsaved')) localStorage.removeItem(name);
    await partingStore.clear();
    return read;
  });
  await reload();
  expect(settings.theme).toBe('light');
});

test('a record that is too large leaves no mirror', () => {
  // Puts a mirror in place first, so that the next call has an outdated one to remove.
  writeSettingsMirror(settings);
  // The title alone has as many characters as the limit allows, so the whole record is over it.
  expect(writeSettingsMirror({ ...settings, mapTitle: 'x'.repeat(65_536) })).toBe(false);
  expect(localStorage.getItem('quarlith_settings_mirror')).toBeNull();
});

// Covers empty text, broken JSON, JSON that is no record, and a proper record beyond the size
// limit.
test.each(['', '{', '[]', 'null', '7', `{"mapTitle":"${'x'.repeat(65_536)}"}`])('%.20s is no mirror', (text) => {
  localStorage.setItem('quarlith_settings_mirror', text);
  expect(readSettingsMirror()).toBeNull();
});
