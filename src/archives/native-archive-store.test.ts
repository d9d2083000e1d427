import { beforeEach, expect, test, vi } from 'vitest';
import { setHost } from '../core/host';
import { fakeArchiveStore } from '../testing/archive-files';
import { BridgeByteSource } from './byte-sources';
import {
  deleteNativeArchiveFile,
  listNativeArchiveFiles,
  nativeArchiveBytes,
  nativeArchiveHandle,
  nativeArchiveUrl,
  probeNativeArchives,
  statNativeArchiveFile,
} from './native-archive-store';
import { storageStatus } from './storage-status';
import { createArchiveFile } from './write-files';

const openStore = () => {
  const store = fakeArchiveStore();
  setHost({ kind: 'android', archiveFiles: store.plugin });
  return store;
};

beforeEach(() => void vi.stubGlobal('navigator', { storage: { estimate: async () => ({ quota: 100, usage: 30 }) } }));

test('only the Android shell is asked for its store, once', async () => {
  const { plugin } = fakeArchiveStore();
  const info = vi.spyOn(plugin, 'info');
  setHost({ kind: 'web', archiveFiles: plugin });
  expect(await probeNativeArchives()).toEqual({ available: false, reason: 'not android' });
  setHost({ kind: 'android', archiveFiles: plugin });
  expect(await probeNativeArchives()).toMatchObject({ available: false });
  expect(info).not.toHaveBeenCalled();
  expect(() => nativeArchiveHandle('a.pmtiles')).toThrow('native archive storage is unavailable');
});

test.each([
  [async () => ({ available: false, reason: 'no disk' }), 'no disk'],
  [async () => ({ available: false }), 'unavailable'],
  [async () => Promise.reject(new Error('bridge down')), 'bridge down'],
])('a store that is not available gives its reason, and its figures are empty', async (info, reason) => {
  Object.assign(openStore().plugin, { info });
  expect(await probeNativeArchives()).toEqual({ available: false, reason });
  expect(await listNativeArchiveFiles()).toEqual([]);
  expect(await deleteNativeArchiveFile('a')).toBe(false);
  expect(await storageStatus()).toEqual({ free: 70, total: 100, used: 30, limit: 'quota' });
});

test('a new archive goes into the store, is read through the bridge and counts on the disk', async () => {
  const { files } = openStore();
  await probeNativeArchives();
  const { handle, storage } = await createArchiveFile('my map.pmtiles');
  expect([storage, nativeArchiveUrl('my map.pmtiles')]).toEqual(['native', '/__quarlfs/my%20map.pmtiles']);
  const stream = await handle.createWritable();
  await stream.write({ type: 'write', position: 100, data: new Uint8Array([1, 2, 3]) });
  await stream.seek(200);
  await stream.write(new Uint8Array(50));
  await stream.write({ type: 'write', position: 0, data: new Uint8Array(60) });
  await stream.write({ type: 'write', position: 60, data: new Uint8Array(30) });
  expect(files.size).toBe(0);
  await stream.close();
  const runs = files.get('my map.pmtiles')?.runs.map(({ position, bytes }) => [position, bytes.length]);
  expect(runs).toEqual([
    [100, 3],
    [200, 50],
    [0, 90],
  ]);

  const source = new BridgeByteSource('my map.pmtiles');
  expect(new Uint8Array((await source.getBytes(99, 4)).data)).toEqual(new Uint8Array([0, 1, 2, 3]));
  expect(source.total).toBe(250);
  expect(await statNativeArchiveFile('my map.pmtiles')).toEqual({ exists: true, size: 250 });
  expect(await statNativeArchiveFile('other')).toEqual({ exists: false, size: null });
  expect(await nativeArchiveBytes()).toBe(250);
  expect(await storageStatus()).toEqual({ free: 5000, total: 9000, used: 4000, limit: 'disk' });
  await expect(stream.write(new Uint8Array(1))).rejects.toThrow('write after close');
});

test('a write that is cut short is refused, and nothing of the file is left', async () => {
  const { plugin, files } = openStore();
  await probeNativeArchives();
  plugin.write = async () => ({ written: 4 });
  const stream = await nativeArchiveHandle('a').createWritable();
  await stream.write({ type: 'write', position: 7, data: new Uint8Array(10) });
  await expect(stream.close()).rejects.toMatchObject({
    name: 'ArchiveTruncatedError',
    quarlStorageOwn: true,
    message:
      'The saved map is incomplete — a write of 10 bytes reached storage as 4 (at offset 7). Nothing was kept, so no space was wasted. Try again, or download a smaller area or zoom range.',
  });
  await stream.abort();
  expect(files.size).toBe(0);
});
