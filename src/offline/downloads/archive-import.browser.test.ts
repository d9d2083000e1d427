import { beforeEach, expect, test, vi } from 'vitest';
import { listPrivateArchiveFiles } from '../../archives/archive-files';
import { getArchiveFile, listArchives } from '../../archives/archive-list';
import { archiveFlagStore, archiveStore } from '../../archives/offline-stores';
import { writePmtilesArchive } from '../../archives/pmtiles-writer';
import { MemoryFile, removeArchiveFiles } from '../../testing/archive-files';
import { bootstrapBundledArchives, importPmtilesFile } from './archive-import';

beforeEach(async () => {
  await Promise.all([archiveStore.clear(), archiveFlagStore.clear()]);
  await removeArchiveFiles();
  localStorage.clear();
});

async function makeFile(name: string): Promise<File> {
  const memory = new MemoryFile();
  async function* tileSource() {
    yield { z: 2, x: 1, y: 1, data: new TextEncoder().encode('tile') };
  }
  const bounds = { minLat: 45, minLon: 7, maxLat: 46, maxLon: 8 };
  const options = { tileSource: tileSource(), tileType: 2, minZoom: 2, maxZoom: 2, bounds, attribution: '© Survey' };
  await writePmtilesArchive(memory, options);
  return new File([memory.read(0, memory.size)], name);
}

test('an imported archive is described by its own header', async () => {
  const file = await makeFile('My_Trip-2024.PMTILES');
  const onProgress = vi.fn();
  const record = await importPmtilesFile(file, onProgress);
  expect(record).toMatchObject({
    ...{ name: 'My Trip 2024', attribution: '© Survey', kind: 'tiles', bundled: false },
    ...{ minZoom: 2, maxZoom: 2, minLat: 45, maxLon: 8, tileTypeName: 'png', size: file.size },
  });
  expect(onProgress).toHaveBeenLastCalledWith(file.size, file.size);
  expect((await getArchiveFile(record.id)).file.size).toBe(file.size);
  expect((await importPmtilesFile(new File([file], '.pmtiles'))).name).toMatch(/^Archive \w{6}$/);
});

test('what is no archive, is cut short or breaks off is refused with the reason, and leaves nothing', async () => {
  const whole = await makeFile('a.pmtiles');
  const broken = {
    name: 'b',
    size: 9,
    stream: () => new ReadableStream({ pull: (c) => c.error(new Error('network')) }),
  };
  await expect(importPmtilesFile(new File(['<html>'.repeat(99)], 'a'))).rejects.toThrow(
    'Not a valid PMTiles archive: ',
  );
  await expect(importPmtilesFile(new File([whole.slice(0, -2)], 'a'))).rejects.toThrow('cut short, 2 B are missing');
  await expect(importPmtilesFile(broken as File)).rejects.toThrow('network');
  expect([await listPrivateArchiveFiles(), await listArchives()]).toEqual([[], []]);
});

test('archives that come with the app are imported once; a later start tries only those that failed', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const archive = await makeFile('one');
  const entries = ['one', 'two'].map((key) => ({ key, url: `maps/${key}.pmtiles`, name: key }));
  const requested: string[] = [];
  let hasSecond = false;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url) => {
    requested.push(String(url));
    if (String(url).endsWith('.json')) return Response.json({ archives: [...entries, { key: 'no-url' }] });
    return String(url).includes('one') || hasSecond ? new Response(archive) : new Response('', { status: 404 });
  });
  const start = async () =>
    (await bootstrapBundledArchives('maps/', undefined, { stamp: '1' })).map(({ name }) => name);
  expect(await start()).toEqual(['one']);
  hasSecond = true;
  requested.length = 0;
  expect(await start()).toEqual(['two']);
  expect(requested).toEqual(['maps/manifest.json', 'maps/two.pmtiles']);
  requested.length = 0;
  expect([await start(), requested]).toEqual([[], []]);
});
