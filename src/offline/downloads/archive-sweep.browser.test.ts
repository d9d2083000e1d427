/*
 * Runs the two sweeps against the browser's real file system, stores and caches. Before each test
 * the private folder is filled with small files that must stay and others that nothing claims, and
 * the stores get the records and the job that explain the first group. The tests then compare the
 * folder, the list of archives and the caches before and after a sweep. They cover removal, the
 * recovery of whole maps, an unfinished deletion and failing reads, where keeping a file matters
 * more than freeing space.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { archiveFolder, listPrivateArchiveFiles } from '../../archives/archive-files';
import { deleteArchive, getArchiveFile, listArchives } from '../../archives/archive-list';
import { guardArchiveFile } from '../../archives/new-archive';
import { archiveFlagStore, archiveStore, downloadJobStore } from '../../archives/offline-stores';
import { removeArchiveFiles } from '../../testing/archive-files';
import { makeArchiveRecord } from '../../testing/archives';
import { makeOddArchive } from '../../testing/odd-archive';
import { sweepOrphanArchiveFiles, sweepOrphanDownloadCaches } from './archive-sweep';
import { scratchCacheName } from './download-job';

const listFiles = async () => (await listPrivateArchiveFiles()).map(({ name }) => name).sort();

/**
 * Each name has its own reason to stay: a record, a download job, a writer that holds the file, or
 * a place among the fixed names of the points of interest.
 */
const kept = [
  'saved.pmtiles',
  'job.pmtiles',
  'job.TMP',
  'writing.pmtiles',
  'writing.tmp',
  'quarl-pois-builtin.pmtiles',
  'quarl-pois-builtin-next.pmtiles',
];

beforeEach(async () => {
  await archiveStore.clear();
  await removeArchiveFiles();
  for (const name of [...kept, 'forgotten.pmtiles', 'forgotten.tmp', 'moved.pmtiles']) {
    const stream = await (await (await archiveFolder()).getFileHandle(name, { create: true })).createWritable();
    // Five bytes that are no map, so the sweep can't list such a file again and must choose
    // between keeping and removing it.
    await stream.write('12345');
    await stream.close();
  }
  // The record says native storage while the file lies in the private folder, so this copy is a
  // leftover although its name is known.
  await archiveStore.setItem('moved', makeArchiveRecord({ id: 'moved', fileName: 'moved.pmtiles', storage: 'native' }));
  await archiveStore.setItem('saved', makeArchiveRecord({ id: 'saved', fileName: 'saved.pmtiles' }));
  await downloadJobStore.setItem('job', { id: 'job' });
});

test('only files without a record in their storage, a download and a writer are removed', async () => {
  await guardArchiveFile('writing.pmtiles', async () => {
    // Forgotten.pmtiles, forgotten.tmp and moved.pmtiles go: 3 files of 5 bytes make 15. The sweep
    // runs inside the guard, because the writing files are protected only while it is held.
    expect(await sweepOrphanArchiveFiles()).toEqual({ files: 3, bytes: 15 });
  });
  expect(await listFiles()).toEqual(kept.toSorted());
});

test('a whole map without a sound record is listed again, byte for byte', async () => {
  const content = await makeOddArchive({
    metadata: new TextEncoder().encode('{"name":"Ridge","attribution":"© Survey"}'),
  });
  const names = ['lost', 'null', 'damaged'];
  // The moved file gets whole content too, yet it must not be listed a second time, since its name
  // already has a record.
  for (const name of [...names, 'cut', 'moved']) {
    const stream = await (
      await (await archiveFolder()).getFileHandle(`${name}.pmtiles`, { create: true })
    ).createWritable();
    // One byte short is enough to make the file no whole map, so it is removed rather than listed.
    await stream.write(name === 'cut' ? content.subarray(0, -1) : content);
    await stream.close();
  }
  await archiveStore.setItem('null', null);
  await archiveStore.setItem('damaged', { a: 1 });
  // The null and the damaged record are left out of the list, so their files look as if they had
  // none.
  expect((await listArchives()).map(({ id }) => id)).toEqual(['moved', 'saved']);

  await sweepOrphanArchiveFiles();
  const found = (await listArchives()).filter(({ id }) => names.includes(id));
  expect(found.map(({ name }) => name)).toEqual(['Ridge', 'Ridge', 'Ridge']);
  expect(found[0]).toMatchObject({ attribution: '© Survey', size: content.length, kind: 'tiles' });
  for (const id of names) {
    const { file } = await getArchiveFile(id);
    expect(new Uint8Array(await file.arrayBuffer())).toEqual(content);
  }
  expect(await listFiles()).not.toContain('cut.pmtiles');
});

test('a removal that a closed page began is finished, and its map does not come back', async () => {
  // With `removeEntry` failing, the deletion can drop the record but not the file, as when the
  // page closes between the two.
  const removeEntry = vi
    .spyOn(FileSystemDirectoryHandle.prototype, 'removeEntry')
    .mockRejectedValue(new Error('closed'));
  expect(await deleteArchive('saved')).toBe(true);
  await sweepOrphanArchiveFiles();
  // The file is still there after a sweep, and that sweep must not take it for a lost map.
  expect(await listFiles()).toContain('saved.pmtiles');
  removeEntry.mockRestore();
  await sweepOrphanArchiveFiles();
  expect(await listFiles()).not.toContain('saved.pmtiles');
  expect((await listArchives()).map(({ id }) => id)).toEqual(['moved']);
  // Nothing is left in the flag store once the removal is finished.
  expect(await archiveFlagStore.keys()).toEqual([]);
});

test('when records or downloads can’t be read, nothing is removed', async () => {
  const before = await listFiles();
  for (const [store, read] of [
    [archiveStore, 'iterate'],
    [downloadJobStore, 'keys'],
  ] as const) {
    // Each store fails in the call that the sweep makes on it: records are iterated, while of the
    // jobs only the keys are read.
    const failure = vi.spyOn(store, read).mockRejectedValue(new Error('no read'));
    await expect(sweepOrphanArchiveFiles()).rejects.toThrow('no read');
    failure.mockRestore();
  }
  expect(await listFiles()).toEqual(before);
});

test('the tiles of downloads that are gone are removed, and no other cache', async () => {
  // One cache belongs to a living job, one to a job that is gone, and the third lacks the prefix
  // of downloads.
  for (const name of [scratchCacheName('job'), scratchCacheName('gone'), 'quarlith-tiles-v8']) await caches.open(name);
  expect(await sweepOrphanDownloadCaches()).toBe(1);
  expect((await caches.keys()).sort()).toEqual([scratchCacheName('job'), 'quarlith-tiles-v8'].sort());
});
