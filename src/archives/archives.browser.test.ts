/*
 * Writes small archives with a single tile, saves their records, and takes them through mounting,
 * tile requests, checking, renaming and deleting. saveArchive links the two halves: the file goes
 * to storage first, then a record that names it goes to archiveStore, where mounting and checking
 * look it up by id. The tests then break one half, such as a cut file, a removed file or a failing
 * read, and compare what the user would be told. Records are cleared before each test, so each one
 * saves what it needs.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { getErrorLog } from '../core/error-log';
import { setHost } from '../core/host';
import { fakeArchiveStore, MemoryFile, removeArchiveFiles } from '../testing/archive-files';
import { makeArchiveRecord } from '../testing/archives';
import { checkArchive } from './archive-check';
import { archiveFolder, listPrivateArchiveFiles, opfsArchiveBytes } from './archive-files';
import {
  deleteArchive,
  getArchiveFile,
  loadOfflineArchives,
  offlineArchives,
  renameArchive,
  renderOfflineArchives,
  totalArchiveBytes,
} from './archive-list';
import {
  forgetMountedArchive,
  getArchiveReadPath,
  mountArchive,
  mountedArchives,
  openArchiveReader,
  registerPmtilesProtocol,
  setArchiveReadPath,
} from './archive-reader';
import type { ArchiveRecord } from './archive-record';
import type { ArchiveFileHandle } from './native-archive-store';
import { archiveStore } from './offline-stores';
import { writePmtilesArchive } from './pmtiles-writer';
import { createArchiveFile } from './write-files';

// The promise is returned so that a test starts only after the old records are gone.
beforeEach(() => archiveStore.clear());

const area = { minLat: 45, minLon: 7, maxLat: 46, maxLon: 8 };

/**
 * Asks for createWritable alone, so a file in browser storage and a MemoryFile both fit. The text
 * "tile" is 4 bytes long, the length that later checks expect of a tile.
 */
const writeTile = (handle: Pick<ArchiveFileHandle, 'createWritable'>, extraMetadata = {}) => {
  async function* tileSource() {
    yield { z: 0, x: 0, y: 0, data: new TextEncoder().encode('tile') };
  }
  return writePmtilesArchive(handle, {
    tileSource: tileSource(),
    tileType: 2,
    minZoom: 0,
    maxZoom: 0,
    bounds: area,
    extraMetadata,
  });
};

/**
 * The file is written before the record because the record needs its final size. `fields` is
 * spread last and wins over the defaults, so a record can claim another tile type than the 2 in
 * the file.
 */
async function saveArchive(
  id: string,
  fields: Partial<ArchiveRecord> = {},
  extraMetadata = {},
): Promise<ArchiveRecord> {
  const fileName = `${id}.pmtiles`;
  const { handle, storage } = await createArchiveFile(fileName);
  const { totalSize: size } = await writeTile(handle, extraMetadata);
  const record = makeArchiveRecord({ id, fileName, size, tileType: 2, ...area, minZoom: 0, maxZoom: 0, ...fields });
  // Set only for native files: storageOf takes a record without a storage as a private file.
  if (storage === 'native') record.storage = storage;
  return archiveStore.setItem(id, record);
}

/** Keeps only the start of an archive's file. */
async function cutFile({ fileName }: ArchiveRecord, size: number): Promise<void> {
  // keepExistingData matters: without it the stream starts empty, and truncate would fill the file
  // up to the size with zeros instead of keeping its start. The cut takes effect when the stream
  // closes.
  const handle = await (await archiveFolder()).getFileHandle(fileName);
  const stream = await handle.createWritable({ keepExistingData: true });
  await stream.truncate(size);
  await stream.close();
}

test('a saved archive is drawn through the shared protocol, and opened once', async () => {
  const { size } = await saveArchive('a1');
  const addProtocol = vi.fn();
  // The second call must do nothing, as the module remembers that it has registered.
  for (let count = 0; count < 2; count++) registerPmtilesProtocol({ addProtocol });
  expect(addProtocol).toHaveBeenCalledOnce();
  const { tileUrl, pmtiles } = await mountArchive('a1');
  // The second argument is the loader that the renderer would call, so the requests below also
  // pass through the step that turns a missing tile into an error.
  const load = addProtocol.mock.calls[0][1];
  // A request of type json is answered with a description of the tiles, whose address template is
  // built from the archive's file name.
  expect((await load({ url: tileUrl, type: 'json' }, new AbortController())).data.tiles).toEqual([
    'pmtiles://a1.pmtiles/{z}/{x}/{y}',
  ]);
  const tile = await load({ url: `${tileUrl}/0/0/0` }, new AbortController());
  expect(new TextDecoder().decode(tile.data)).toBe('tile');
  // The archive ends at zoom 0, so there is no data for 1/0/0. The status 404 is what makes the
  // renderer stretch the parent tile.
  await expect(load({ url: `${tileUrl}/1/0/0` }, new AbortController())).rejects.toMatchObject({ status: 404 });
  // The same reader comes back because the second call finds it among the mounted ones.
  expect((await mountArchive('a1')).pmtiles).toBe(pmtiles);
  expect((await getArchiveFile('a1')).file.size).toBe(size);
  expect(await checkArchive('a1')).toMatchObject({
    ok: true,
    storage: 'opfs',
    readPath: 'file',
    sizeOnDisk: size,
    sizeMatches: true,
    shortBy: 0,
    declaredBytes: size,
    isVector: false,
    probeTile: '0/0/0',
    probeTileBytes: 4,
  });
  forgetMountedArchive('a1');
  expect(mountedArchives().size).toBe(0);
});

test('a part of the archive that could not be read once is read again, and once for all tiles that need it', async () => {
  await saveArchive('a1');
  const { pmtiles } = await mountArchive('a1');
  const { rootDirectoryOffset } = await pmtiles.getHeader();
  // This second reader isn't mounted and has a directory cache of its own, still empty, so its
  // first tile has to read the header.
  const reader = (await openArchiveReader('a1')).pmtiles;
  // Only the first read fails; later ones go through to the real source.
  const read = vi.spyOn(reader.source, 'getBytes').mockRejectedValueOnce(new Error('busy'));
  const readTiles = () => Promise.all([reader.getZxy(0, 0, 0), reader.getZxy(0, 0, 0)]);
  // Both tiles wait for the same header read, so the single failure reaches both. The cache then
  // drops that read, or the next try would get the old error again.
  await expect(readTiles()).rejects.toThrow('busy');
  read.mockClear();
  expect((await readTiles()).map((tile) => tile?.data.byteLength)).toEqual([4, 4]);
  // Counts only reads that start at or before the root directory, which leaves out those of tile
  // data. One such read for two tiles shows that they shared it.
  expect(read.mock.calls.filter(([offset]) => offset <= rootDirectoryOffset)).toHaveLength(1);
});

test('an archive is refused when its file is gone, short or no archive, with the reason for the user', async () => {
  const gone = await saveArchive('gone', { name: 'Tetons' });
  const short = await saveArchive('short', { name: 'Alps' });
  const broken = await saveArchive('broken', { name: 'Andes' });
  // The record stays, so opening fails with a NotFoundError that mountArchive rewords with the
  // name of the map.
  await (await archiveFolder()).removeEntry(gone.fileName);
  // Two bytes less still leave a readable header, so the lengths can be compared: 81,924 declared
  // minus 81,922 present is 2. The empty file below fails earlier, at the header itself.
  await cutFile(short, short.size - 2);
  await cutFile(broken, 0);

  await expect(mountArchive('gone')).rejects.toMatchObject({
    name: 'ArchiveMissingError',
    quarlStorageOwn: true,
    message:
      '"Tetons" has lost its map file, so it cannot be drawn. Delete it in Saved maps and download the area again.',
  });
  await expect(mountArchive('short')).rejects.toMatchObject({
    name: 'ArchiveUnreadableError',
    quarlStorageOwn: true,
    message:
      '"Alps" could not be read back from browser storage (OPFS): it is 2 B short — 81,922 bytes against the 81,924 its own header points at, so every read past the end of it is refused. The map would have drawn blank. Run Settings ▸ Map Data ▸ Check saved maps for details.',
  });
  await expect(mountArchive('broken')).rejects.toMatchObject({ name: 'ArchiveUnreadableError' });
  // Without a record there is no file to report on, so the error of the lookup is passed on
  // unchanged.
  await expect(mountArchive('none')).rejects.toThrow('archive not found: none');
  expect(mountedArchives().size).toBe(0);
  // Only the short and the broken archive are logged; a missing file or record fails before that
  // step.
  expect(getErrorLog().map(({ where }) => where)).toEqual(['archive-unreadable', 'archive-unreadable']);

  // checkArchive reports a failure as a stage instead of throwing. Promise.all keeps the order of
  // the ids, so stages[1] below belongs to the short archive.
  const stages = await Promise.all(['gone', 'short', 'broken', 'none'].map(checkArchive));
  expect(stages.map(({ ok, stage }) => [ok, stage])).toEqual([
    [false, 'stat'],
    [false, 'truncated'],
    [false, 'getHeader'],
    [false, 'record'],
  ]);
  expect(stages[1]).toMatchObject({
    shortBy: 2,
    detail: expect.stringMatching(/^the file is 2 B shorter than its own/),
  });
});

test('the check tells of a vector map without layers, and of one without its middle tile', async () => {
  // Type 1 stands for vector tiles, and the file's metadata names no layers.
  await saveArchive('bare', { tileType: 1 });
  expect(await checkArchive('bare')).toMatchObject({ ok: false, stage: 'vector_layers', vectorLayers: 0 });
  await saveArchive('full', { tileType: 1 }, { vector_layers: [{ id: 'water' }] });
  expect(await checkArchive('full')).toMatchObject({ ok: true, vectorLayerIds: ['water'] });

  // Replaces the file of the same name. The middle of the area, 7.5° east, falls in column 1 at
  // zoom 1, as (7.5 + 180) / 360 × 2 is about 1.04, and the only tile written is in column 0.
  const { handle } = await createArchiveFile('full.pmtiles');
  async function* tileSource() {
    yield { z: 1, x: 0, y: 0, data: new Uint8Array(4) };
  }
  await writePmtilesArchive(handle, { tileSource: tileSource(), tileType: 2, minZoom: 1, maxZoom: 1, bounds: area });
  // Now an image type, so the absent vector layers don't decide the result.
  await archiveStore.setItem('full', makeArchiveRecord({ id: 'full', fileName: 'full.pmtiles', tileType: 2 }));
  expect(await checkArchive('full')).toMatchObject({
    stage: 'getZxy',
    detail: "no tile came back for 1/1/0 at the archive's own minimum zoom",
  });
});

test('a write that fails leaves the old file as it was', async () => {
  const { size } = await saveArchive('a1');
  const { handle } = await createArchiveFile('a1.pmtiles');
  // biome-ignore lint/correctness/useYield: the source fails before its first tile
  async function* tileSource() {
    throw new Error('network');
  }
  const options = { tileSource: tileSource(), tileType: 2, minZoom: 0, maxZoom: 0, bounds: area };
  await expect(writePmtilesArchive(handle, options)).rejects.toThrow('network');
  // Writes reach a file only when its stream closes, so the old content is still there after the
  // failure.
  expect((await handle.getFile()).size).toBe(size);
});

test('archives are listed oldest first, renamed and deleted with their files', async () => {
  // Sorted, since a folder promises no order of its entries.
  const files = async () => (await listPrivateArchiveFiles()).map(({ name }) => name).sort();
  // Clearing the records leaves files behind, and the full list of files is compared below.
  await removeArchiveFiles();
  const render = vi.fn();
  renderOfflineArchives.connect(render);
  // Saved newest first, so the expected order can't come from the order of saving.
  await saveArchive('a', { importedAt: 2 });
  await saveArchive('b', { importedAt: 1 });
  await loadOfflineArchives();
  expect(offlineArchives().map(({ id }) => id)).toEqual(['b', 'a']);
  expect(render).toHaveBeenCalledOnce();
  expect(await totalArchiveBytes()).toBe(await opfsArchiveBytes());

  // A name is cut to 80 characters, and an empty one leaves the old name in place.
  expect((await renameArchive('a', 'n'.repeat(100)))?.name).toBe('n'.repeat(80));
  expect((await renameArchive('a', ''))?.name).toBe('n'.repeat(80));
  expect(await renameArchive('none', 'x')).toBeNull();

  expect(await deleteArchive('none')).toBe(false);
  expect(await files()).toEqual(['a.pmtiles', 'b.pmtiles']);
  // An archive whose file has already gone must still be deletable, or its record would stay in
  // the list.
  await (await archiveFolder()).removeEntry('a.pmtiles');
  expect([await deleteArchive('a'), await deleteArchive('b')]).toEqual([true, true]);
  expect([await files(), await totalArchiveBytes()]).toEqual([[], 0]);
});

test('a list that cannot be read shows no archive and deletes none', async () => {
  await saveArchive('a');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The records themselves stay intact; only reading them fails until the mock is restored.
  const read = vi.spyOn(archiveStore, 'iterate').mockRejectedValue(new Error('read'));
  await loadOfflineArchives();
  expect(offlineArchives()).toEqual([]);
  read.mockRestore();
  await loadOfflineArchives();
  // The archive is back, so the failed load took nothing out of the store.
  expect(offlineArchives()).toHaveLength(1);
});

test('a native archive opens before the store was probed, and anew when the read path changes', async () => {
  const file = new MemoryFile();
  await writeTile(file);
  const { plugin } = fakeArchiveStore(new Map([['n.pmtiles', file]]));
  setHost({ kind: 'android', archiveFiles: plugin });
  const record = makeArchiveRecord({ id: 'n', fileName: 'n.pmtiles', storage: 'native', tileType: 2 });
  await archiveStore.setItem('n', record);
  // Plays the shell's local route. Both ends of a range are included, hence the + 1: "bytes=0-0"
  // gives 0 - 0 + 1 = 1 byte. The number after the slash in Content-Range is where the length of
  // the whole file is read from.
  const fetchRange = vi.spyOn(globalThis, 'fetch').mockImplementation(async (_url, init) => {
    const [, start, end] = (new Headers(init?.headers).get('range') ?? '').match(/(\d+)-(\d+)/) ?? [];
    const part = file.read(Number(start), Number(end) - Number(start) + 1);
    return new Response(part, { status: 206, headers: { 'Content-Range': `bytes ${start}-${end}/${file.size}` } });
  });
  const readTile = async () => (await (await mountArchive('n')).pmtiles.getZxy(0, 0, 0))?.data.byteLength;
  expect(await readTile()).toBe(4);
  expect(fetchRange).toHaveBeenCalledOnce(); // for the length, which the store doesn't tell yet

  // The elements are evaluated from left to right, so the size is taken after the change of path
  // has cleared the mounted readers.
  expect([setArchiveReadPath('http'), getArchiveReadPath(), mountedArchives().size]).toEqual(['http', 'http', 0]);
  expect(await readTile()).toBe(4);
  // The key remains the file name although the bytes come from a URL, since tile addresses find
  // their reader by it.
  expect((await openArchiveReader('n')).pmtiles.source.getKey()).toBe('n.pmtiles');
  expect(await checkArchive('n')).toMatchObject({
    ok: true,
    readPath: 'http',
    url: '/__quarlfs/n.pmtiles',
    magic: 'PMTiles',
    rangeHonoured: true,
    serverLength: file.size,
    tailProbe: { status: 206, bytes: 1, reason: null },
  });
});
