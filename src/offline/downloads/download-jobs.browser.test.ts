/*
 * Drives the download queue through its public calls and watches it through its events, with real
 * storage, caches and locks and a tile service inside the test. Nearly every test queues or
 * resumes a job, waits for an event of a certain type, and then checks what is left: the archive,
 * the job, the scratch cache and the files. Because the queue goes on working for a moment after
 * its last event, checks for leftovers wait until its lock is free. Interruptions are played by
 * stored jobs, failing browser calls and a lock held elsewhere.
 */
import { PMTiles } from 'pmtiles';
import { beforeEach, expect, test, vi } from 'vitest';
import { archiveFolder, listPrivateArchiveFiles } from '../../archives/archive-files';
import { getArchiveFile, listArchives } from '../../archives/archive-list';
import { archiveStore, downloadJobStore } from '../../archives/offline-stores';
import { planTiles } from '../../archives/tile-maths';
import { resetModuleState } from '../../core/module-state';
import { removeArchiveFiles } from '../../testing/archive-files';
import { makeArchiveRecord } from '../../testing/archives';
import { eventually } from '../../testing/eventually';
import { serveTiles, tileTemplate } from '../../testing/tile-service';
import { type DownloadJob, type DownloadJobEvent, saveDownloadJob, scratchCacheName } from './download-job';
import {
  cancelDownloadJob,
  type DownloadRequest,
  listDownloadJobs,
  onDownloadJobEvent,
  queueDownloadJob,
  resumeDownloadJobs,
} from './download-jobs';

// 1 + 4 + 16 + 64 tiles
const world = { minLat: -85, minLon: -180, maxLat: 85, maxLon: 179.9 };
const request: DownloadRequest = { name: 'Alps', urlTemplate: tileTemplate, ...world, minZoom: 0, maxZoom: 3 };
/**
 * These 85 entries are the measure for what must be requested, cached and found in the archive.
 */
const plan = planTiles({ ...request });

/**
 * Emptied in place before each test, because the listener and the helpers below hold on to this
 * one array.
 */
const events: DownloadJobEvent[] = [];
/**
 * A `cancelled` event has only an id, as its job is gone by then.
 */
const idOf = (event: DownloadJobEvent) => ('job' in event ? event.job.id : event.id);
const eventsOf = (id: string) => events.filter((event) => idOf(event) === id).map(({ type }) => type);
/**
 * Folds repeats in a row into one, since the number of progress events depends on timing: queued,
 * running, progress, progress, done becomes four steps.
 */
const steps = (id: string) => eventsOf(id).filter((type, index, all) => type !== all[index - 1]);

beforeEach(async () => {
  await Promise.all([archiveStore.clear(), downloadJobStore.clear()]);
  await removeArchiveFiles();
  events.length = 0;
  onDownloadJobEvent((event) => events.push(event));
});

const ended = (id: string, type: DownloadJobEvent['type']) => eventually(() => expect(eventsOf(id)).toContain(type));

/** The queue is free again once the lock is. */
const queueIsIdle = () =>
  eventually(async () => {
    // A waiting request counts as well as a held lock, because a queue that still waits for its
    // turn isn't idle.
    const { held = [], pending = [] } = await navigator.locks.query();
    expect([...held, ...pending]).toEqual([]);
  });

async function expectWholeArchive(id: string): Promise<void> {
  const { file, record } = await getArchiveFile(id);
  // A longer old file under new content would show here, as the record's size would then differ
  // from the file's.
  expect(record.size).toBe(file.size);
  const reader = new PMTiles({
    getKey: () => id,
    getBytes: async (start, length) => ({ data: await file.slice(start, start + length).arrayBuffer() }),
  });
  for (const { z, x, y } of plan) {
    // The tile service answers with the tile's own path, so a tile stored under the wrong place is
    // noticed, not just a missing one.
    expect(new TextDecoder().decode((await reader.getZxy(z, x, y))?.data)).toBe(`${z}/${x}/${y}`);
  }
}

const listScratchCaches = async () => (await caches.keys()).filter((name) => name.startsWith('quarlith-dl-'));

const expectNothingLeft = async () => {
  await queueIsIdle();
  expect([await listPrivateArchiveFiles(), await listScratchCaches(), await listArchives()]).toEqual([[], [], []]);
};

/**
 * Writes a job straight into the store, in the state in which a closed page leaves it: running,
 * partly fetched, with nobody at work on it.
 */
const cutOffJob = async (id: string): Promise<void> => {
  const job: DownloadJob = {
    ...{ id, status: 'running', name: 'Alps', urlTemplate: tileTemplate, bounds: world, minZoom: 0, maxZoom: 3 },
    ...{ tileType: 2, tileCompression: 1, extraMetadata: null, attribution: '', kind: 'tiles', sourceKey: 'osm' },
    ...{ concurrency: 4, total: plan.length, fetched: 9, bytes: 0, createdAt: 1, updatedAt: 1 },
  };
  await downloadJobStore.setItem(id, job);
};

test('downloads are saved one after another, tile for tile', async () => {
  serveTiles();
  const ids = [await queueDownloadJob(request), await queueDownloadJob(request)];
  for (const id of ids) {
    // Both jobs were queued before the first is awaited, so the second has to wait for its turn.
    await ended(id, 'done');
    await expectWholeArchive(id);
    expect(steps(id)).toEqual(['queued', 'running', 'progress', 'done']);
  }
  const order = events.filter(({ type }) => type === 'running' || type === 'done').map(idOf);
  // The second job starts only after the first is done; jobs that overlapped would mix their ids
  // here.
  expect(order).toEqual([ids[0], ids[0], ids[1], ids[1]]);
  const [record] = await listArchives();
  const counts = { planned: plan.length, written: plan.length, dropped: 0, incomplete: false, warning: '' };
  expect(record).toMatchObject({ name: 'Alps', kind: 'tiles', sourceMeta: { downloaded: true, ...counts } });
  // The event `done` may come before the job has let go of the lock, so leftovers are looked for
  // only now.
  await queueIsIdle();
  expect([await listDownloadJobs(), await listScratchCaches()]).toEqual([[], []]);
  await expect(queueDownloadJob({ ...request, urlTemplate: '' })).rejects.toThrow('urlTemplate required');
});

test('a download that a closed page cut off fetches only what is missing, over an old file that was longer', async () => {
  await cutOffJob('j1');
  const cache = await caches.open(scratchCacheName('j1'));
  // The first 30 of 85 tiles are already cached, under their url and with the content that the
  // service would give.
  for (const { url } of plan.slice(0, 30))
    await cache.put(url, new Response(url.replace('https://tiles.invalid/', '')));
  for (const name of ['j1.pmtiles', 'j1.tmp']) {
    const stream = await (await (await archiveFolder()).getFileHandle(name, { create: true })).createWritable();
    // Far longer than the new archive, so a write that didn't shorten the file would leave an old
    // tail behind it.
    await stream.write(new Uint8Array(500_000));
    await stream.close();
  }
  const requested = serveTiles();
  resumeDownloadJobs();
  await ended('j1', 'done');
  // Exactly the other 55 tiles are asked for, each once. Both lists are sorted, as the order of
  // requests isn't fixed.
  expect(requested.sort()).toEqual(
    plan
      .slice(30)
      .map(({ z, x, y }) => `${z}/${x}/${y}`)
      .sort(),
  );
  await expectWholeArchive('j1');
  expect((await listPrivateArchiveFiles()).map(({ name }) => name)).toEqual(['j1.pmtiles']);
});

test('a page closed after the archive was saved doesn’t download it again', async () => {
  await cutOffJob('j1');
  // The job and its archive share an id, so this record alone shows that the work was done before
  // the page closed.
  await archiveStore.setItem('j1', makeArchiveRecord({ id: 'j1' }));
  const requested = serveTiles();
  resumeDownloadJobs();
  await ended('j1', 'done');
  // No tile was requested, the job is gone, and there is still just one archive.
  expect([requested, await listDownloadJobs(), (await listArchives()).length]).toEqual([[], [], 1]);
});

test('a finished map stays when the connection to the database is lost as its download ends', async () => {
  serveTiles();
  // Kept so that the replacement can do the real removal before it fails.
  const remove = IDBObjectStore.prototype.delete;
  let isLost = false;
  // A plain function rather than an arrow, because it needs the object store as `this`.
  vi.spyOn(IDBObjectStore.prototype, 'delete').mockImplementation(function (this: IDBObjectStore, key) {
    const removal = remove.call(this, key);
    // Fails once, and only for the store of jobs. The repeated step and all other stores work as
    // usual.
    if (this.name !== 'download_jobs' || isLost) return removal;
    isLost = true;
    // The commit makes the removal last although the caller sees an error. `takeDownloadJob` then
    // runs its step again and finds no job, but remembers from the first run that it was there, so
    // the finished archive isn't taken for a cancelled one.
    this.transaction.commit(); // the job is removed, but nobody is told
    throw new DOMException('The database connection is closing.', 'InvalidStateError');
  });
  const id = await queueDownloadJob(request);
  await ended(id, 'done');
  expect(isLost).toBe(true);
  await expectWholeArchive(id);
});

test('a cancelled download leaves nothing, never comes back, and the next one starts', async () => {
  let isStuck = true;
  // A request ends some time after it was given up, when progress would be told again.
  const giveUp = (reject: () => void) => setTimeout(reject, 400);
  // While stuck, a request never answers and ends only through its signal. Afterwards undefined
  // lets the service give its usual tile.
  serveTiles((_, signal) =>
    isStuck ? new Promise((_, reject) => signal.addEventListener('abort', () => giveUp(reject))) : undefined,
  );
  const first = await queueDownloadJob(request);
  const second = await queueDownloadJob(request);
  await ended(first, 'progress');
  // The oldest job comes first, so this is the copy of the one to be cancelled, taken while it was
  // still stored.
  const [job] = await listDownloadJobs();
  // Released before the cancel, so that the second job finds a service that answers.
  isStuck = false;
  await cancelDownloadJob(first);
  // Saving looks for the stored job first; without that check this stale copy would put the
  // cancelled download back.
  expect(await saveDownloadJob(job)).toBe(false); // a late report of progress
  await ended(second, 'done');
  await queueIsIdle();
  expect(eventsOf(first).at(-1)).toBe('cancelled');
  expect((await listArchives()).map(({ id }) => id)).toEqual([second]);
  expect([await listDownloadJobs(), await listScratchCaches()]).toEqual([[], []]);
});

test('a download cancelled while it is packed leaves no archive', async () => {
  serveTiles();
  // Cancels from within the event, at the point where all tiles are there and the file is being
  // written. That is the latest moment at which an archive could still slip through.
  const remove = onDownloadJobEvent((event) => {
    if (event.type === 'progress' && event.phase === 'packing') void cancelDownloadJob(event.job.id);
  });
  const id = await queueDownloadJob(request);
  await eventually(() => expect(eventsOf(id).filter((type) => type === 'cancelled')).toHaveLength(2));
  // This listener would otherwise go on cancelling downloads that reach the packing phase.
  remove();
  expect(eventsOf(id)).not.toContain('done');
  await expectNothingLeft();
});

test('a full storage ends the download with its message, frees the room, and the next one starts', async () => {
  serveTiles();
  // Each write to a cache fails as it does when the quota is used up.
  const put = vi.spyOn(Cache.prototype, 'put').mockRejectedValue(new DOMException('full', 'QuotaExceededError'));
  const id = await queueDownloadJob(request);
  await ended(id, 'error');
  expect(events.at(-1)).toMatchObject({
    quotaExceeded: true,
    error: expect.stringMatching(/^Not enough storage to finish this map\./),
  });
  await expectNothingLeft();
  // Unlike a cancelled job, a failed one stays in the store with its error, though its cache and
  // files are gone.
  expect(await listDownloadJobs()).toMatchObject([{ id, status: 'error', quotaExceeded: true }]);
  put.mockRestore();
  await ended(await queueDownloadJob(request), 'done');
});

test('where the browser doesn’t answer for a cache, the download says what helps, holds up no other, and goes on then', async () => {
  serveTiles();
  const { match } = Cache.prototype;
  // Only the first lookup never settles; a promise without an answer is harder to notice than one
  // that rejects, and only a time limit can end it.
  const silent = vi.spyOn(Cache.prototype, 'match').mockImplementationOnce(() => new Promise(() => {}));
  // The true timer is taken before the spy replaces it; calling the global one from inside the spy
  // would call the spy again.
  const { setTimeout: start } = globalThis;
  // Each delay becomes 0 while this is in place, so the time limit is reached at once instead of
  // being waited for.
  const hurry = vi.spyOn(globalThis, 'setTimeout').mockImplementation(((run: () => void) => start(run, 0)) as never);
  const id = await queueDownloadJob(request);
  await ended(id, 'error');
  hurry.mockRestore();
  expect(events.at(-1)).toMatchObject({ error: expect.stringContaining('Close the browser and open it again') });
  silent.mockImplementation(match);
  // Another download gets through, so the silent cache didn't leave the queue blocked.
  await ended(await queueDownloadJob(request), 'done');
  await queueIsIdle();
  // Stands for a page that is opened anew: what the modules remember is dropped while the stores
  // stay. The listener has to be added again after it.
  resetModuleState();
  onDownloadJobEvent((event) => events.push(event));
  resumeDownloadJobs();
  // The job that had ended with an error is taken up again by the resume and finishes.
  await ended(id, 'done');
});

test('without the network the download waits, and goes on when it is back', async () => {
  let isOnline = false;
  vi.spyOn(navigator, 'onLine', 'get').mockImplementation(() => isOnline);
  const requested = serveTiles((tile) => {
    // The first tile gets through even offline, so the download starts well and then runs into
    // failures.
    if (isOnline || tile === '0/0/0') return undefined;
    throw new TypeError('Failed to fetch');
  });
  const id = await queueDownloadJob(request);
  // Requests beyond the first few show that the download was truly under way before the network
  // comes back.
  await eventually(() => expect(requested.length).toBeGreaterThan(4));
  isOnline = true;
  await eventually(() => {
    // Sent again at each attempt, because an event that comes before the download listens for it
    // would be lost.
    dispatchEvent(new Event('online'));
    expect(eventsOf(id)).toContain('done');
  });
  await expectWholeArchive(id);
});

test('a tile that fails is asked for once more; what is still missing is always told', async () => {
  const requested = serveTiles((tile) => {
    // The path was just added to the list, so it is a first request when its earliest place is
    // also the last one.
    const isFirst = requested.indexOf(tile) === requested.length - 1;
    // Tile 3/1/1 fails each time and stays a gap, while 3/1/2 fails once and is won by the second
    // try.
    return tile === '3/1/1' || (tile === '3/1/2' && isFirst) ? new Response('', { status: 500 }) : undefined;
  });
  const id = await queueDownloadJob(request);
  await ended(id, 'done');
  // 85 planned less the one lasting gap gives 84; even a single missing tile is told.
  expect(events.at(-1)).toMatchObject({ job: { warning: expect.stringMatching(/^Only 84 of 85 planned tiles/) } });
});

test('when the signal is lost though the browser says online, the download waits, and misses nothing', async () => {
  let hasSignal = true;
  const requested = serveTiles((tile) => {
    // The signal goes with this very tile, which therefore fails too and must be fetched later.
    // `navigator.onLine` isn't touched, so the failures alone have to show the loss.
    if (tile === '2/2/2') hasSignal = false;
    if (!hasSignal) throw new TypeError('Failed to fetch');
    return undefined;
  });
  const id = await queueDownloadJob(request);
  await eventually(() => expect(events).toContainEqual(expect.objectContaining({ phase: 'waiting' })));
  // A download that took the failures for gaps would have asked for all 85 tiles by now.
  expect(requested.length).toBeLessThan(plan.length);
  hasSignal = true;
  serveTiles();
  await eventually(() => {
    dispatchEvent(new Event('online')); // or the next check
    expect(eventsOf(id)).toContain('done');
  });
  await expectWholeArchive(id);
});

test('tiles that can’t be had are told as gaps; when all are missing, nothing is saved', async () => {
  // Zoom 3 is missing as a whole, which leaves 1 + 4 + 16 = 21 of the 85 tiles.
  serveTiles((tile) => (tile.startsWith('3/') ? new Response('', { status: 404 }) : undefined));
  const id = await queueDownloadJob(request);
  await ended(id, 'done');
  expect(events.at(-1)).toMatchObject({ job: { warning: expect.stringMatching(/^Only 21 of 85 planned tiles/) } });
  serveTiles(() => Promise.reject(new TypeError('Failed to fetch')));
  const failing = await queueDownloadJob(request);
  await ended(failing, 'error');
  // Here no tile at all arrives, so the download ends with an error instead of an archive full of
  // gaps.
  expect(events.at(-1)).toMatchObject({ error: 'No tiles downloaded — check your connection and try again' });
  await queueIsIdle();
  // Only the file of the first download remains; the failed one left neither an archive nor a
  // temporary file.
  expect((await listPrivateArchiveFiles()).map(({ name }) => name)).toEqual([`${id}.pmtiles`]);
});

test('while another tab works on the downloads this one waits, and takes over when that tab is closed', async () => {
  const requested = serveTiles();
  let closeTab = () => {};
  // Holding the queue's lock plays the other tab. The lock lasts until its promise resolves, so
  // `closeTab` releases it as closing a tab would.
  void navigator.locks.request('quarlith-downloads', () => new Promise<void>((resolve) => (closeTab = resolve)));
  const otherTab = new BroadcastChannel('quarlith-downloads');
  const heard: DownloadJobEvent[] = [];
  // A channel doesn't hear its own messages, so what arrives here was sent by the queue under
  // test.
  otherTab.onmessage = ({ data }) => heard.push(data);
  const id = await queueDownloadJob(request);
  await eventually(() => expect(heard.map(({ type }) => type)).toEqual(['queued']));
  // The job is queued and announced to the other tab, but without the lock no tile may be
  // requested.
  expect(requested).toEqual([]);
  closeTab();
  await ended(id, 'done');
  // The other tab hears of the end as well, so its view of the downloads can follow work that is
  // done here.
  await eventually(() => expect(heard.at(-1)?.type).toBe('done'));
  otherTab.close();
});
