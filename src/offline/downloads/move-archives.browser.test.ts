/*
 * Moves one-tile archives from private storage to a fake native store and checks that the record,
 * the file and the mounted reader agree afterwards. Both tests save their archives first, then
 * start the native store, then mount what should count as in use, and only then move. Failures are
 * brought about by replacing single methods of the fake plugin, so the code under test runs
 * unchanged up to that point.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { listPrivateArchiveFiles } from '../../archives/archive-files';
import { getArchive, getArchiveFile } from '../../archives/archive-list';
import { mountArchive, mountedArchives } from '../../archives/archive-reader';
import { probeNativeArchives } from '../../archives/native-archive-store';
import { archiveStore } from '../../archives/offline-stores';
import { writePmtilesArchive } from '../../archives/pmtiles-writer';
import { createArchiveFile } from '../../archives/write-files';
import { setHost } from '../../core/host';
import { fakeArchiveStore, removeArchiveFiles } from '../../testing/archive-files';
import { makeArchiveRecord } from '../../testing/archives';
import { moveAllArchivesToNative, moveArchiveToNative, privateArchivesToMove } from './move-archives';

async function savePrivately(id: string): Promise<void> {
  const fileName = `${id}.pmtiles`;
  const { handle } = await createArchiveFile(fileName);
  async function* tileSource() {
    yield { z: 0, x: 0, y: 0, data: new TextEncoder().encode('tile') };
  }
  const { minLat, minLon, maxLat, maxLon } = makeArchiveRecord();
  const bounds = { minLat, minLon, maxLat, maxLon };
  const { totalSize } = await writePmtilesArchive(handle, {
    ...{ tileSource: tileSource(), tileType: 2, minZoom: 0, maxZoom: 0, bounds },
  });
  // The record takes the size that the writer reports, which the first test later compares with
  // the native file and with the last progress.
  await archiveStore.setItem(id, makeArchiveRecord({ id, name: id, fileName, size: totalSize, tileType: 2 }));
}

const startNativeStore = async () => {
  const { plugin, files } = fakeArchiveStore();
  setHost({ kind: 'android', archiveFiles: plugin });
  await probeNativeArchives();
  return { plugin, files };
};

/**
 * Reads through the mounted reader, not through the store, so it shows where the map would draw
 * from. An archive that isn't mounted gives an empty text instead of an error.
 */
const readTile = async (id: string) => {
  const tile = await mountedArchives().get(id)?.pmtiles.getZxy(0, 0, 0);
  return new TextDecoder().decode(tile?.data);
};

beforeEach(async () => {
  await archiveStore.clear();
  await removeArchiveFiles();
});

test('a moved archive is drawn from its new place and takes no room in the old one', async () => {
  await savePrivately('a');
  expect(await moveArchiveToNative('a')).toBe(false); // no such store here
  const { files } = await startNativeStore();
  // Mounted before the move, so that there is a reader to switch over.
  await mountArchive('a');
  expect((await privateArchivesToMove()).count).toBe(1);
  const onProgress = vi.fn();
  expect(await moveAllArchivesToNative(onProgress)).toMatchObject({ moved: 1, failed: [] });
  const { size } = await getArchive('a');
  // The file is smaller than one slice, so its only report already has `copied` equal to `total`.
  expect(onProgress).toHaveBeenLastCalledWith({ id: 'a', name: 'a', copied: size, total: size });
  expect([files.get('a.pmtiles')?.size, await listPrivateArchiveFiles()]).toEqual([size, []]);
  expect([(await getArchive('a')).storage, await readTile('a')]).toEqual(['native', 'tile']);
  expect(await moveArchiveToNative('a')).toBe(false);
});

test('an archive that can’t be moved stays where it was, and the others are moved', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await savePrivately('short');
  await savePrivately('unreadable');
  await savePrivately('good');
  const { plugin, files } = await startNativeStore();
  await mountArchive('unreadable');
  // The plugin's own methods are kept, so that the other two archives still get real answers.
  const { stat, read } = plugin;
  plugin.stat = async (file) => (file.name === 'short.pmtiles' ? { exists: true, size: 3 } : stat(file));
  // The copying only writes, so this one fails late: its record already says native when the new
  // reader asks for the header, and has to be set back.
  plugin.read = async (part) => (part.name === 'unreadable.pmtiles' ? Promise.reject(new Error('no')) : read(part));
  const { moved, failed } = await moveAllArchivesToNative();
  expect(moved).toBe(1);
  // Sorted, as archives of equal size have no order worth relying on. The 80.0 KB are 81,924 /
  // 1024, rounded.
  expect(failed.map(({ error }) => error).sort()).toEqual([
    '"unreadable" is in use and could not be switched over — left where it was. Switch to another map and try again. (no)',
    'Copy of "short" came out 3 B instead of 80.0 KB — left where it was.',
  ]);
  expect([...files.keys()]).toEqual(['good.pmtiles']);
  // The old reader still draws, since the new one is mounted only after its header has been read.
  expect([await readTile('unreadable'), (await getArchiveFile('short')).file.size]).toEqual(['tile', 81_924]);
});
