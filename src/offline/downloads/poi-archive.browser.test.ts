import { beforeEach, expect, test, vi } from 'vitest';
import { archiveFolder } from '../../archives/archive-files';
import { archiveFlagStore } from '../../archives/offline-stores';
import { writePmtilesArchive } from '../../archives/pmtiles-writer';
import { resetModuleState } from '../../core/module-state';
import { MemoryFile } from '../../testing/archive-files';
import { eventually } from '../../testing/eventually';
import { openPoiArchive } from './poi-archive';
import { keptPoiFile, readPoiFlag, stagedPoiFile } from './poi-files';
import { checkPoiArchiveUpdate } from './poi-update';

const remoteUrl = 'https://pois.invalid/pois.pmtiles';
const native = { remoteUrl, native: true };

async function makeArchive(tiles: number): Promise<Blob> {
  const memory = new MemoryFile();
  async function* tileSource() {
    for (let x = 0; x < tiles; x++) yield { z: 3, x, y: 0, data: new Uint8Array(50).fill(x) };
  }
  const bounds = { minLat: 0, minLon: 0, maxLat: 1, maxLon: 1 };
  await writePmtilesArchive(memory, { tileSource: tileSource(), tileType: 1, minZoom: 3, maxZoom: 3, bounds });
  return new Blob([memory.read(0, memory.size)]);
}

/** Files by address; what isn't there is answered with a page. */
function serve(files: Record<string, { body: Blob; etag: string }>) {
  const requests: string[] = [];
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, options) => {
    const file = files[String(url)];
    const range = new Headers(options?.headers).get('range')?.match(/(\d+)-(\d+)/);
    requests.push(options?.method ?? (range ? 'part' : 'whole'));
    if (!file) return new Response('<!doctype html>');
    const { body, etag } = file;
    if (!range) return new Response(body, { headers: { etag, 'content-length': `${body.size}` } });
    const part = body.slice(Number(range[1]), Number(range[2]) + 1);
    return new Response(part, { status: 206, headers: { etag, 'content-range': `bytes ${range[0]}/${body.size}` } });
  });
  return requests;
}

const sizeOf = async (name: string) =>
  (await archiveFolder()).getFileHandle(name).then(
    async (handle) => (await handle.getFile()).size,
    () => null,
  );

beforeEach(async () => {
  await archiveFlagStore.clear();
  for (const name of [keptPoiFile, stagedPoiFile]) await (await archiveFolder()).removeEntry(name).catch(() => {});
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

test('a shell reads the points from the server first, and from its own copy alone at the next start', async () => {
  const body = await makeArchive(2);
  const requests = serve({ [remoteUrl]: { body, etag: 'v1' } });
  expect(await openPoiArchive(native)).toBe('pmtiles://quarl-pois-remote.pmtiles');
  await eventually(async () => expect(await readPoiFlag('builtin_poi_bytes')).toBe(body.size));
  resetModuleState();
  requests.length = 0;
  expect(await openPoiArchive(native)).toBe(`pmtiles://${keptPoiFile}`);
  expect(requests).toEqual([]);
});

test('a newer archive is fetched in the background and used from the next start, if it is whole', async () => {
  const [first, second] = [await makeArchive(2), await makeArchive(4)];
  serve({ [remoteUrl]: { body: first, etag: 'v1' } });
  await openPoiArchive(native);
  await eventually(async () => expect(await readPoiFlag('builtin_poi_checked_at')).not.toBeNull());

  const requests = serve({ [remoteUrl]: { body: second, etag: 'v2' } });
  const folder = await archiveFolder();
  await checkPoiArchiveUpdate(folder, remoteUrl, first.size);
  expect(requests).toEqual([]); // the copy is new
  for (const fault of ['a part', 'a page', '']) {
    serve({
      [remoteUrl]: { body: fault === 'a page' ? new Blob(['<html>'.padEnd(second.size)]) : second, etag: 'v2' },
    });
    await archiveFlagStore.removeItem('builtin_poi_checked_at');
    await checkPoiArchiveUpdate(folder, remoteUrl, first.size);
    expect(await sizeOf(stagedPoiFile)).toBe(second.size);
    if (fault === 'a part') await archiveFlagStore.setItem('builtin_poi_next_bytes', second.size + 1);
    resetModuleState();
    expect(await openPoiArchive(native)).toBe(`pmtiles://${keptPoiFile}`);
    expect([await sizeOf(keptPoiFile), await sizeOf(stagedPoiFile)]).toEqual([fault ? first.size : second.size, null]);
  }
});

test('a browser takes the copy that comes with the app, and the server’s where a page is in its place', async () => {
  const archive = { body: await makeArchive(1), etag: 'v1' };
  serve({ 'pois.pmtiles': archive, [remoteUrl]: archive });
  expect(await openPoiArchive({ remoteUrl, bundledUrl: 'pois.pmtiles' })).toBe('pmtiles://quarl-pois-local.pmtiles');
  resetModuleState();
  serve({ [remoteUrl]: archive });
  expect(await openPoiArchive({ remoteUrl, bundledUrl: 'pois.pmtiles' })).toBe('pmtiles://quarl-pois-remote.pmtiles');
});

test('a failed attempt gives no points, and the next one tries again', async () => {
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('offline'));
  expect(await openPoiArchive({ remoteUrl })).toBeNull();
  serve({ [remoteUrl]: { body: await makeArchive(1), etag: 'v1' } });
  expect(await openPoiArchive({ remoteUrl })).toBe('pmtiles://quarl-pois-remote.pmtiles');
});
