/*
 * Checks the direct download of an area from the first request to the saved archive, with a tile
 * service that answers inside the test. One test follows elevation tiles until the terrain lookup
 * finds them, another makes sure that refused or fruitless downloads leave no file. The last one
 * drives `fetchTiles` on its own, to watch how many requests run at once and that they end with
 * their consumer.
 */
import { expect, test, vi } from 'vitest';
import { listPrivateArchiveFiles } from '../../archives/archive-files';
import { findLocalDemArchive } from '../../archives/elevation-archives';
import { planTiles } from '../../archives/tile-maths';
import { services } from '../../core/services';
import { eventually } from '../../testing/eventually';
import { serveTiles, tileTemplate } from '../../testing/tile-service';
import { type AreaDownloadProgress, downloadArchive, type FetchedTile, fetchTiles } from './area-archive';
import { downloadDemArchive } from './elevation-download';

const area = { minLat: -85, minLon: -180, maxLat: 85, maxLon: 179.9 };
/**
 * Zooms 0 to 2 of nearly the whole world plan 1 + 4 + 16 = 21 tiles, the total that the events are
 * compared with.
 */
const request = { ...area, urlTemplate: tileTemplate, minZoom: 0, maxZoom: 2 };

test('elevation tiles are saved as an archive that the terrain finds', async () => {
  services.elevationTiles = 'https://tiles.invalid/tilejson.json';
  const requested = serveTiles();
  const events: AreaDownloadProgress[] = [];
  const record = await downloadDemArchive({ ...area, maxZoom: 2, onProgress: (event) => events.push(event) });
  expect(record).toMatchObject({ name: `Terrain DEM ${new Date().toISOString().slice(0, 10)}`, kind: 'dem' });
  expect(record.tileTypeName).toBe('webp');
  expect(requested).toContain('2/3/1.webp');
  expect(events[0]).toEqual({ phase: 'planning', done: 0, total: 21, bytes: 0 });
  expect(events.at(-1)).toEqual({ phase: 'done', done: 21, total: 21, bytes: record.size, record, warning: '' });
  expect((await findLocalDemArchive())?.id).toBe(record.id);
});

test('a download without a single tile, or of a wrong area, leaves no file', async () => {
  const before = await listPrivateArchiveFiles();
  // With each answer a 500, every tile is tried twice and then handed over without data, so the
  // writer ends with nothing written.
  serveTiles(() => new Response('', { status: 500 }));
  await expect(downloadArchive(request)).rejects.toThrow('No tiles downloaded');
  await expect(downloadArchive({ ...request, maxZoom: 23 })).rejects.toThrow('zoom range invalid');
  await expect(downloadArchive({ ...request, minLat: Number.NaN })).rejects.toThrow('bounds invalid');
  await expect(downloadArchive({ ...request, urlTemplate: '' })).rejects.toThrow('urlTemplate required');
  expect(await listPrivateArchiveFiles()).toEqual(before);
});

test('every tile is handed over once, with few requests at a time, and whoever stops taking them stops the requests', async () => {
  let underWay = 0;
  let most = 0;
  const stopped = vi.fn();
  serveTiles(async (tile, signal) => {
    // Counted before the first await, so `most` holds the highest number of requests that were
    // open together.
    most = Math.max(most, ++underWay);
    signal.addEventListener('abort', stopped);
    await eventually(() => expect(most).toBeGreaterThanOrEqual(3)); // no tile is there before three are asked for
    underWay--;
    // The missing tile must come through once with its status: a 404 is final and isn't asked for
    // again.
    return tile === '2/0/0' ? new Response('', { status: 404 }) : undefined;
  });
  const plan = planTiles(request);
  const tiles: FetchedTile[] = [];
  for await (const tile of fetchTiles(plan, { concurrency: 3 })) tiles.push(tile);
  expect(tiles.map(({ z, x, y }) => `${z}/${x}/${y}`).sort()).toEqual(
    plan.map(({ z, x, y }) => `${z}/${x}/${y}`).sort(),
  );
  expect(tiles.filter(({ data }) => !data)).toEqual([{ z: 2, x: 0, y: 0, data: null, status: 404 }]);
  expect(most).toBe(3);
  // A loop that runs to its end aborts the signal as well, so earlier calls are cleared before the
  // break is tested.
  stopped.mockClear();
  // Leaving the loop closes the generator, whose `finally` then aborts the requests that are still
  // open.
  for await (const _ of fetchTiles(plan)) break;
  expect(stopped).toHaveBeenCalled();
});
