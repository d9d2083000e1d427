/*
 * Runs the clearing against the browser's own storage, caches and locks, with the dialogs replaced
 * by mocks. Before each test, the stores are filled with keys that must survive and keys that must
 * go, and the tests compare what is left. Each call of `clearCache` gets its own reload function,
 * so the test page stays, and that function also serves to try late writes. The last two tests
 * play the part of another tab, by way of the broadcast channel and the writers' lock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setHost } from '../core/host';
import { saveSettings } from '../core/settings/settings-storage';
import { accountRecordKey, kvStore, partingStore } from '../core/storage/key-value-store';
import { readRecords } from '../core/storage/second-copy/copy-files';
import { deleteObject } from '../objects/store/deletion';
import { addMapObject } from '../objects/store/local-changes';
import { flushObjectsSave, loadMapItems, persistMapItems, scheduleObjectsSave } from '../objects/store/persistence';
import { eventually } from '../testing/eventually';
import { fakeShellFiles } from '../testing/shell-files';
import * as dialogs from '../ui/dialogs';
import { clearCache } from './clear-all-data';
import { reloadWhenCleared } from './cleared-data';

vi.mock('../ui/dialogs', () => ({ qConfirm: vi.fn(async () => true), qAlert: vi.fn(async () => true) }));

/**
 * Taken before any test runs, as clearing replaces this method with one that drops most writes to
 * localStorage. It is put back after each test, or the next one could not fill its store.
 */
const { setItem } = Storage.prototype;
const kept = ['quarlith_overpass_cache_v1', 'quarlith_overpass_store_v2:osm', accountRecordKey];
/**
 * Written in sorted order, because the tests compare it with sorted keys.
 */
const keptTexts = ['quarl_api_base', 'quarlith.plugins.revoked.a', 'quarlith_local_id'];

beforeEach(async () => {
  // Set again each time, as the test of the cancel changes the answer to false.
  vi.mocked(dialogs.qConfirm).mockResolvedValue(true);
  for (const key of [...kept, 'quarlith_v3', 'quarlith_settings']) await kvStore.setItem(key, key);
  for (const key of [...keptTexts, 'quarlith_theme', 'quarlith.plugins.consent.a']) localStorage.setItem(key, key);
  await caches.open('tiles');
});
afterEach(() => {
  Storage.prototype.setItem = setItem;
});

test('a cancel changes nothing', async () => {
  vi.mocked(dialogs.qConfirm).mockResolvedValue(false);
  const reload = vi.fn();
  await clearCache(reload);
  expect(reload).not.toHaveBeenCalled();
  // The three kept records and the two that a clearing would remove.
  expect(await kvStore.length()).toBe(5);
});

test('everything goes but the sign-in with its server, the points of interest, the device’s id and plugins that were taken down', async () => {
  await partingStore.setItem('quarlith_v3', 'left');
  // Waits until the second copies exist. Otherwise, finding none after the clearing would prove
  // nothing.
  await eventually(async () => expect(await readRecords('quarlith-data')).toHaveLength(2));
  const reload = vi.fn();
  await clearCache(reload);
  expect(await readRecords('quarlith-data')).toEqual([]);
  expect(await partingStore.keys()).toEqual([]);
  expect(await kvStore.keys()).toEqual([...kept].sort());
  expect(Object.keys(localStorage).sort()).toEqual(keptTexts);
  expect(await caches.keys()).toEqual([]);
  expect(reload).toHaveBeenCalledOnce();
  expect(dialogs.qAlert).not.toHaveBeenCalled();
});

test('nothing that is saved during or after the clearing comes back, but a renewed session is kept', async () => {
  // Neither save is awaited, so both can still be under way when the clearing begins.
  void saveSettings();
  void kvStore.setItem('quarlith_v3', 'before');
  // The callback runs when the clearing has ended but the page is still there, which is when
  // features may save once more.
  const cleared = clearCache(() => {
    void saveSettings();
    void kvStore.setItem('quarlith_v3', 'after');
    localStorage.setItem('quarlith_theme', 'dark');
  });
  // The account's record is exempt from the closing of the store, so this write gets through
  // during the clearing.
  await kvStore.setItem(accountRecordKey, 'renewed');
  await cleared;
  // Gives late writes time to land before the stores are looked at.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(await kvStore.keys()).toEqual([...kept].sort());
  expect(await kvStore.getItem(accountRecordKey)).toBe('renewed');
  expect(Object.keys(localStorage).sort()).toEqual(keptTexts);
});

test('map items that are being saved while all is cleared do not come back', async () => {
  const add = (lat: number) => addMapObject({ type: 'marker', latlng: { lat, lng: 8 } });
  await loadMapItems();
  add(1);
  await persistMapItems();
  add(2); // this save is under way
  scheduleObjectsSave(); // and this one waits
  await clearCache(() => {
    add(3);
    deleteObject(add(4).id);
    flushObjectsSave();
  });
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(await kvStore.keys()).toEqual([...kept].sort());
  // The deletion in the callback must leave no trace in localStorage either.
  expect(localStorage.getItem('quarl_tombstones_v1')).toBeNull();
});

test('a step that fails is reported before the reload, and the others run', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Makes the removal of records fail, which is the first of the four steps.
  vi.spyOn(kvStore, 'runStep').mockRejectedValue(new Error('locked'));
  const { plugin, files } = fakeShellFiles({ 'EXTERNAL/Exports/map.gpx': { size: 1 } });
  setHost({ kind: 'android', files: plugin });
  // The expectation inside the mock checks the order: the alert must have been shown by the time
  // of the reload.
  const reload = vi.fn(() => expect(dialogs.qAlert).toHaveBeenCalledOnce());
  await clearCache(reload);
  expect(vi.mocked(dialogs.qAlert).mock.calls[0][0]).toContain('map items and settings');
  // The exported file and the theme belong to later steps, which must run despite the failure.
  expect(files.size).toBe(0);
  expect(localStorage.getItem('quarlith_theme')).toBeNull();
  expect(reload).toHaveBeenCalled();
});

test('the app keeps its own files to start again: a network can be there that doesn’t reach its server', async () => {
  const cache = await caches.open('quarlith-app-1');
  // One address of the app's own origin, which stays, and one of another, which goes. With a Vary
  // header, a match can depend on the request's headers, which `emptyCache` rules out with
  // `ignoreVary`.
  for (const url of ['/', 'https://example.test/feed'])
    await cache.put(url, new Response('', { headers: { Vary: 'Origin' } }));
  await clearCache(vi.fn());
  expect(await caches.keys()).toEqual(['quarlith-app-1']);
  expect((await cache.keys()).map(({ url }) => url)).toEqual([`${location.origin}/`]);
});

test('while another tab clears, the app here writes nothing, and then it starts again', async () => {
  const reload = vi.fn();
  reloadWhenCleared(reload);
  let endClearing = () => {};
  // Asks for the lock alone, as a clearing tab does. It is granted only when this page gives up
  // its shared hold, which the message below brings about.
  const clearing = navigator.locks.request(
    'quarlith-writers',
    () =>
      new Promise<void>((resolve) => {
        endClearing = resolve;
        localStorage.removeItem('quarlith_theme');
      }),
  );
  // A second channel object is needed, as a channel doesn't receive its own messages.
  new BroadcastChannel('quarlith-cleared').postMessage('clearing');
  // The missing key shows that the lock was granted, so this page has stopped writing.
  await eventually(() => expect(localStorage.getItem('quarlith_theme')).toBeNull());
  localStorage.setItem('quarlith_theme', 'dark');
  expect(localStorage.getItem('quarlith_theme')).toBeNull();
  // The reload waits for a shared lock, which can't be had before `endClearing` releases the
  // other.
  expect(reload).not.toHaveBeenCalled();
  endClearing();
  await clearing;
  await eventually(() => expect(reload).toHaveBeenCalled());
});

test('a tab that doesn’t answer holds up no clearing, and starts again when it wakes', async () => {
  // This holder never lets go. `clearAlone` waits out its three seconds and then steals the lock,
  // which rejects the holder's request with an AbortError.
  const lock = navigator.locks.request('quarlith-writers', { mode: 'shared' }, () => new Promise(() => {}));
  const woken = lock.catch(({ name }) => name);
  await clearCache(vi.fn());
  expect(await woken).toBe('AbortError');
  expect(await kvStore.keys()).toEqual([...kept].sort());
});
