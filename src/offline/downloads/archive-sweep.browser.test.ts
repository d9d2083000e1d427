import { beforeEach, expect, test, vi } from 'vitest';
import { archiveFolder, listPrivateArchiveFiles } from '../../archives/archive-files';
import { guardArchiveFile } from '../../archives/new-archive';
import { archiveStore, downloadJobStore } from '../../archives/offline-stores';
import { makeArchiveRecord } from '../../testing/archives';
import { sweepOrphanArchiveFiles, sweepOrphanDownloadCaches } from './archive-sweep';
import { scratchCacheName } from './download-job';

const listFiles = async () => (await listPrivateArchiveFiles()).map(({ name }) => name).sort();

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
  for (const name of [...kept, 'forgotten.pmtiles', 'forgotten.tmp', 'moved.pmtiles']) {
    const stream = await (await (await archiveFolder()).getFileHandle(name, { create: true })).createWritable();
    await stream.write('12345');
    await stream.close();
  }
  await archiveStore.setItem('moved', makeArchiveRecord({ id: 'moved', fileName: 'moved.pmtiles', storage: 'native' }));
  await archiveStore.setItem('saved', makeArchiveRecord({ id: 'saved', fileName: 'saved.pmtiles' }));
  await downloadJobStore.setItem('job', { id: 'job' });
});

test('only files without a record in their storage, a download and a writer are removed', async () => {
  await guardArchiveFile('writing.pmtiles', async () => {
    expect(await sweepOrphanArchiveFiles()).toEqual({ files: 3, bytes: 15 });
  });
  expect(await listFiles()).toEqual(kept.toSorted());
});

test('when records or downloads can’t be read, nothing is removed', async () => {
  const before = await listFiles();
  for (const [store, read] of [
    [archiveStore, 'iterate'],
    [downloadJobStore, 'keys'],
  ] as const) {
    const failure = vi.spyOn(store, read).mockRejectedValue(new Error('no read'));
    await expect(sweepOrphanArchiveFiles()).rejects.toThrow('no read');
    failure.mockRestore();
  }
  expect(await listFiles()).toEqual(before);
});

test('the tiles of downloads that are gone are removed, and no other cache', async () => {
  for (const name of [scratchCacheName('job'), scratchCacheName('gone'), 'quarlith-tiles-v8']) await caches.open(name);
  expect(await sweepOrphanDownloadCaches()).toBe(1);
  expect((await caches.keys()).sort()).toEqual([scratchCacheName('job'), 'quarlith-tiles-v8'].sort());
});
