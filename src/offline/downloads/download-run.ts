/**
 * One run of a download: the tiles are fetched into a scratch cache, then packed into the archive. A run that follows on
 * an interrupted one fetches what is missing.
 */
import type { ArchiveRecord } from '../../archives/archive-record';
import type { PmtilesProgress, TileResult } from '../../archives/pmtiles-writer';
import { isQuotaError } from '../../archives/storage-full-error';
import { planTiles, type TilePlanEntry } from '../../archives/tile-maths';
import { readInTime } from '../../core/cache-patience';
import { attempt } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { isOnline } from '../../core/network';
import { askToKeepData } from '../../ui/data-notice';
import { sweepOrphanArchiveFiles, sweepOrphanDownloadCaches } from './archive-sweep';
import { saveAreaArchive } from './area-archive';
import { type DownloadJob, type DownloadPhase, scratchCacheName } from './download-job';
import { pause, requestTile } from './tile-request';

export type RunReport = (phase: DownloadPhase, pack?: PmtilesProgress) => void;

const reportInterval = 300; // ms
const batchSize = 64;
const connectionCheck = 10_000; // ms
const cachePatience = 30_000; // ms
/** A service that was there before is missed for about ten minutes. */
const patience = 40; // connection checks
/** One that has never answered can't be reached from here. */
const firstFailures = 16;

/** `stop` ends the run with a failure. The job's counters follow the run. */
export async function runDownload(job: DownloadJob, stop: AbortSignal, report: RunReport): Promise<ArchiveRecord> {
  void askToKeepData();
  const cache = await openScratchCache(job.id);
  await makeRoom();
  const plan = planTiles({ ...job, ...job.bounds });
  job.total = plan.length;
  report('planning');

  const held = await findHeldTiles(cache, plan);
  job.fetched = held.size;
  const reportAtTimes = limitReports(report);
  const missing = plan.filter(({ url }) => !held.has(cachedAddress(url)));
  const service: Service = { answers: held.size, failures: 0, isLost: false, onWait: () => report('waiting') };
  const fetchAll = (tiles: TilePlanEntry[], onTile: () => void) =>
    fetchTiles(tiles, (url) => fetchTile(url, cache, service, stop), job.concurrency, stop, onTile);
  const failed = await fetchAll(missing, () => {
    job.fetched++;
    reportAtTimes('downloading');
  });
  if (service.answers > 0) await fetchAll(failed, () => reportAtTimes('downloading'));

  report('packing');
  return saveAreaArchive(job, plan.length, unpackTiles(plan, cache, stop), (pack) =>
    pack.phase === 'finalizing' ? report('packing', pack) : reportAtTimes('packing', pack),
  );
}

/** When a tab crashes, the browser can leave all questions about a cache unanswered until it is closed. */
export class SilentCacheError extends Error {}

async function openScratchCache(id: string): Promise<Cache> {
  const open = async () => {
    const cache = await caches.open(scratchCacheName(id));
    await cache.match('/'); // whatever it answers
    return cache;
  };
  const cache = await readInTime(scratchCacheName(id), open, cachePatience);
  if (cache) return cache;
  throw new SilentCacheError(
    translateText('The storage doesn’t answer. Close the browser and open it again: the download then goes on.'),
  );
}

/** A full storage may be full of what earlier downloads left. */
async function makeRoom(): Promise<void> {
  await attempt('sweep-before-download', sweepOrphanArchiveFiles, 'warn');
  await attempt('sweep-before-download', sweepOrphanDownloadCaches, 'warn');
}

function limitReports(report: RunReport): RunReport {
  let last = 0;
  return (...progress) => {
    if (Date.now() - last <= reportInterval) return;
    last = Date.now();
    report(...progress);
  };
}

function* batchesOf<Item>(items: readonly Item[]): Generator<Item[]> {
  for (let start = 0; start < items.length; start += batchSize) yield items.slice(start, start + batchSize);
}

/** As the cache lists it. */
const cachedAddress = (url: string): string => new URL(url, location.href).href;

async function findHeldTiles(cache: Cache, plan: TilePlanEntry[]): Promise<Set<string>> {
  try {
    return new Set((await cache.keys()).map(({ url }) => url));
  } catch (error) {
    console.log(`[archives] scratch cache not enumerable (${(error as Error).name}); probing per tile instead`);
  }
  const held = new Set<string>();
  for (const batch of batchesOf(plan)) {
    const found = await Promise.all(batch.map(({ url }) => cache.match(url)));
    for (const [index, { url }] of batch.entries()) if (found[index]) held.add(cachedAddress(url));
  }
  return held;
}

/** Gives the tiles that failed, and are worth another try; a full storage ends the work. */
async function fetchTiles(
  tiles: TilePlanEntry[],
  fetchOne: (url: string) => Promise<boolean>,
  concurrency: number,
  stop: AbortSignal,
  onTile: () => void,
): Promise<TilePlanEntry[]> {
  const waiting = tiles.values();
  const failed: TilePlanEntry[] = [];
  const storageFull: unknown[] = [];
  const work = async () => {
    for (const tile of waiting) {
      if (stop.aborted || storageFull.length > 0) return;
      const isDone = await fetchOne(tile.url).catch((error) => storageFull.push(error) > 0);
      if (!isDone) failed.push(tile);
      onTile();
    }
  };
  const workers = Math.min(8, Math.max(1, concurrency || 4));
  await Promise.all(Array.from({ length: workers }, work));
  stop.throwIfAborted();
  if (storageFull.length > 0) throw storageFull[0];
  return failed;
}

/** What a run knows of the tile service. */
type Service = {
  /** 0 until it has been reached. */
  answers: number;
  /** Requests that didn't reach it. */
  failures: number;
  /** It hasn't answered for so long that the rest is left out. */
  isLost: boolean;
  onWait(): void;
};

/**
 * False when the tile failed. When nothing at all arrives any more, it is the connection: then the tile waits, also where
 * the browser takes itself for online.
 */
async function fetchTile(url: string, cache: Cache, service: Service, stop: AbortSignal): Promise<boolean> {
  let checks = 0;
  while (!stop.aborted && !service.isLost) {
    const { answers } = service;
    try {
      const response = await requestTile(url, stop);
      if (response.ok) await cache.put(url, response);
      service.answers++;
      return response.ok || response.status === 404;
    } catch (error) {
      if (isQuotaError(error)) throw error;
    }
    if (isOnline()) {
      if (service.answers > answers) return false; // others arrive: it is this tile
      service.isLost = answers === 0 ? ++service.failures >= firstFailures : ++checks >= patience;
      if (answers === 0 || service.isLost) return false;
    }
    service.onWait();
    await pause(connectionCheck, stop, 'online');
  }
  return false;
}

/** What has been handed over leaves the cache, so that storage doesn't have to hold everything twice. */
async function* unpackTiles(plan: TilePlanEntry[], cache: Cache, stop: AbortSignal): AsyncGenerator<TileResult> {
  for (const batch of batchesOf(plan)) {
    stop.throwIfAborted();
    yield* await Promise.all(batch.map((tile) => readTile(tile, cache)));
    await Promise.all(batch.map(({ url }) => cache.delete(url))).catch(() => {}); // goes with the cache
  }
}

async function readTile({ z, x, y, url }: TilePlanEntry, cache: Cache): Promise<TileResult> {
  try {
    const response = await cache.match(url);
    return { z, x, y, data: response && new Uint8Array(await response.arrayBuffer()) };
  } catch {
    return { z, x, y }; // counts as a tile that could not be had
  }
}
