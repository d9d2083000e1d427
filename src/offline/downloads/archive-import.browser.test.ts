/*
 * Imports small archives built in memory and checks both what is returned and what remains in
 * storage. Good files go through `importPmtilesFile` and are looked up again by their id; bad,
 * broken or stopped ones must be refused with a reason and leave neither a file nor a list entry.
 * The last test drives `bootstrapBundledArchives` through three starts, with `fetch` answering for
 * the manifest and the maps. Stores, files and `localStorage` outlive a single test, so all of
 * them are emptied before each.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { listPrivateArchiveFiles } from '../../archives/archive-files';
import { getArchiveFile, listArchives } from '../../archives/archive-list';
import { openArchiveReader } from '../../archives/archive-reader';
import { archiveFlagStore, archiveStore } from '../../archives/offline-stores';
import { writePmtilesArchive } from '../../archives/pmtiles-writer';
import { MemoryFile, removeArchiveFiles } from '../../testing/archive-files';
import { gzip, makeOddArchive, type OddArchive } from '../../testing/odd-archive';
import { bootstrapBundledArchives, importPmtilesFile } from './archive-import';

beforeEach(async () => {
  await Promise.all([archiveStore.clear(), archiveFlagStore.clear()]);
  await removeArchiveFiles();
  localStorage.clear();
});

/**
 * Builds a complete archive with a single tile. Its content is the word "tile" although type 2
 * stands for PNG, so these tests rely on the import not decoding images.
 */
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
  // The ending goes whatever its case, and the underscore and hyphen turn into spaces.
  const file = await makeFile('My_Trip-2024.PMTILES');
  const onProgress = vi.fn();
  const record = await importPmtilesFile(file, onProgress);
  expect(record).toMatchObject({
    ...{ name: 'My Trip 2024', attribution: '© Survey', kind: 'tiles', bundled: false },
    ...{ minZoom: 2, maxZoom: 2, minLat: 45, maxLon: 8, tileTypeName: 'png', size: file.size },
  });
  expect(onProgress).toHaveBeenLastCalledWith(file.size, file.size);
  expect((await getArchiveFile(record.id)).file.size).toBe(file.size);
  // Nothing is left of this name without its ending, so a made-up one of six characters is
  // expected.
  expect((await importPmtilesFile(new File([file], '.pmtiles'))).name).toMatch(/^Archive \w{6}$/);
});

test('what is no archive, is cut short or breaks off is refused with the reason, and leaves nothing', async () => {
  const whole = await makeFile('a.pmtiles');
  // Just the parts of a `File` that the import needs here. The stream fails at its first read, as
  // a lost connection would.
  const broken = {
    name: 'b',
    size: 9,
    stream: () => new ReadableStream({ pull: (c) => c.error(new Error('network')) }),
  };
  // The header states where the data ends, so a file two bytes short can be refused with the exact
  // number missing.
  await expect(importPmtilesFile(new File([whole.slice(0, -2)], 'a'))).rejects.toThrow('cut short, 2 B are missing');
  await expect(importPmtilesFile(broken as File)).rejects.toThrow('network');
  expect([await listPrivateArchiveFiles(), await listArchives()]).toEqual([[], []]);
});

test('a file that is no map, or one that could not be drawn, is refused with what is wrong and what is expected', async () => {
  // `toThrow` looks for the text within the message, so a reason may be given by its beginning
  // alone. The first two cases, 594 and 5 bytes long, show that a foreign file is named as such
  // whether or not it has room for a header.
  const cases: [content: BlobPart, reason: string][] = [
    ['<html>'.repeat(99), 'this is another kind of file. An offline map ends in .pmtiles or .mbtiles'],
    ['hello', 'this is another kind of file. An offline map ends in .pmtiles or .mbtiles'],
    ['SQLite format 3\0 and more', 'this is an MBTiles file. Its name must end in .mbtiles'],
    [new Uint8Array([80, 77, 2, 0, ...Array(600).fill(0)]), 'it has an old version of the format'],
    [(await makeOddArchive()).subarray(0, 60), 'the file is cut short'],
    [await makeOddArchive({ tileCompression: 3 }), 'it is compressed with Brotli, which this app cannot unpack'],
    [await makeOddArchive({ tileCompression: 4 }), 'it is compressed with Zstandard'],
    [await makeOddArchive({ internalCompression: 4 }), 'it is compressed with Zstandard'],
  ];
  for (const [content, reason] of cases) {
    const refusal = `Not a valid PMTiles archive: ${reason}`;
    await expect(importPmtilesFile(new File([content], 'a.pmtiles'))).rejects.toThrow(refusal);
  }
  expect(await listPrivateArchiveFiles()).toEqual([]);
});

test('directories and metadata are unpacked up to a limit', async () => {
  // Zeros shrink to very little under gzip, yet unpack to about 38 MB, above both limits: 32 MB
  // for metadata and 4 MB for a directory.
  const bomb = await gzip(new Uint8Array(40_000_000));
  // The import itself succeeds; the limits take effect when the reader unpacks a part.
  const read = async (archive: OddArchive) => {
    const { id } = await importPmtilesFile(new File([await makeOddArchive(archive)], 'a'));
    return (await openArchiveReader(id)).pmtiles;
  };
  const withMetadata = await read({ internalCompression: 2, metadata: bomb });
  await expect(withMetadata.getMetadata()).rejects.toThrow('more than 32.0 MB, which no sound map needs');
  // A run length of 0 marks an entry that points to a leaf directory instead of a tile, so looking
  // up tile 0/0/0 has to unpack the leaf.
  const root = [{ tileId: 0, runLen: 0, offset: 0, length: bomb.length }];
  const withLeaf = await read({ internalCompression: 2, root, leaves: bomb });
  await expect(withLeaf.getZxy(0, 0, 0)).rejects.toThrow('more than 4.0 MB');
});

test('a stopped import leaves nothing', async () => {
  const stop = new AbortController();
  const endless = {
    name: 'a',
    size: 0,
    // Never closes, so nothing but the signal can end this import. Chunks have 9 bytes, which
    // makes 99, after the eleventh, the first total above 90.
    stream: () => new ReadableStream({ pull: (c) => c.enqueue(new Uint8Array(9)) }),
  };
  const importing = importPmtilesFile(endless as File, (bytes) => bytes > 90 && stop.abort(), { stop: stop.signal });
  await expect(importing).rejects.toMatchObject({ name: 'AbortError' });
  expect([await listPrivateArchiveFiles(), await listArchives()]).toEqual([[], []]);
});

test('archives that come with the app are imported once; a later start tries only those that failed', async () => {
  // The second map fails on purpose at the first start, and its warning would clutter the output.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const archive = await makeFile('one');
  const entries = ['one', 'two'].map((key) => ({ key, url: `maps/${key}.pmtiles`, name: key }));
  const requested: string[] = [];
  let hasSecond = false;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url) => {
    requested.push(String(url));
    // The manifest also lists an entry without an address, which must be passed over without a
    // request or an error.
    if (String(url).endsWith('.json')) return Response.json({ archives: [...entries, { key: 'no-url' }] });
    return String(url).includes('one') || hasSecond ? new Response(archive) : new Response('', { status: 404 });
  });
  // The stamp is the same at each start, so what differs between them is just what has been
  // imported so far.
  const start = async () =>
    (await bootstrapBundledArchives('maps/', undefined, { stamp: '1' })).map(({ name }) => name);
  expect(await start()).toEqual(['one']);
  hasSecond = true;
  // Emptied in place, because the mock goes on adding to this same array.
  requested.length = 0;
  expect(await start()).toEqual(['two']);
  // The manifest is read again as long as a map is missing, but the one already imported isn't
  // fetched.
  expect(requested).toEqual(['maps/manifest.json', 'maps/two.pmtiles']);
  requested.length = 0;
  // With both maps there, a start makes no request at all, not even for the manifest. The start is
  // awaited before the array is compared, so late requests would show.
  expect([await start(), requested]).toEqual([[], []]);
});
