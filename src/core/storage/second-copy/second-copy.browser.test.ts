import { expect, test, vi } from 'vitest';
import { eventually } from '../../../testing/eventually';
import { resetModuleState } from '../../module-state';
import { accountRecordKey, isStoreRestored, kvStore } from '../key-value-store';
import { openCopyFolder, readRecords, removeCopies } from './copy-files';

const database = 'quarlith-data';
const copies = async () => Object.fromEntries(await readRecords(database));

async function startWithoutDatabase(): Promise<void> {
  await new Promise((resolve) => {
    indexedDB.deleteDatabase(database).onsuccess = resolve;
  });
  resetModuleState();
}

test('a lost database begins anew with the last copy of its records', async () => {
  await kvStore.setItem('quarlith_v3:1', 'items');
  await kvStore.setItem('quarlith_settings', { theme: 'dark' });
  await kvStore.setItem(accountRecordKey, 'token');
  await eventually(async () =>
    expect(await copies()).toEqual({
      'quarlith_v3:1': 'items',
      quarlith_settings: { theme: 'dark' },
    }),
  );
  await kvStore.removeItem('quarlith_v3:1');
  await kvStore.setItem('quarlith_v3:2', 'changed items');
  await kvStore.setItem('quarlith_settings', { theme: 'light' });
  const last = { 'quarlith_v3:2': 'changed items', quarlith_settings: { theme: 'light' } };
  await eventually(async () => expect(await copies()).toEqual(last));

  const damaged = await (await openCopyFolder(database)).getFileHandle('damaged.json', { create: true });
  const stream = await damaged.createWritable();
  await stream.write('{"cut');
  await stream.close();

  await startWithoutDatabase();
  expect(await kvStore.getItem('quarlith_settings')).toEqual({ theme: 'light' });
  expect(await kvStore.keys()).toEqual(Object.keys(last).sort());
  expect(isStoreRestored()).toBe(true);

  await removeCopies(database);
  await startWithoutDatabase();
  expect(await kvStore.keys()).toEqual([]);
  expect(isStoreRestored()).toBe(false);
});

test('a browser that refuses private files still stores, but a copy that can’t be read now is not replaced', async () => {
  await startWithoutDatabase();
  vi.spyOn(StorageManager.prototype, 'getDirectory').mockRejectedValue(new DOMException('private', 'SecurityError'));
  await kvStore.setItem('quarlith_settings', 1);
  expect(await kvStore.getItem('quarlith_settings')).toBe(1);
  vi.restoreAllMocks();

  await startWithoutDatabase();
  const full = new DOMException('full', 'UnknownError');
  vi.spyOn(FileSystemDirectoryHandle.prototype, 'getDirectoryHandle').mockRejectedValue(full);
  await expect(kvStore.keys()).rejects.toBe(full);
});
