/**
 * Downloads of map areas, one after another in the background. The jobs are in the store, and whichever tab holds the
 * lock works on them: when it is closed, the next tab or the next start goes on. A job that is no longer in the store
 * was cancelled, whoever did it.
 */

import { deleteArchive, findArchive } from '../../archives/archive-list';
import type { ArchiveBounds } from '../../archives/archive-record';
import { downloadJobStore } from '../../archives/offline-stores';
import { toStorageFullError } from '../../archives/storage-full-error';
import { attempt } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { createListeners } from '../../core/listeners';
import { moduleState } from '../../core/module-state';
import { makeRandomId } from '../../core/random-id';
import { wait } from '../../core/timing';
import { defaultAreaName } from './area-archive';
import {
  type DownloadJob,
  type DownloadJobEvent,
  listDownloadJobs,
  saveDownloadJob,
  scratchCacheName,
  takeDownloadJob,
} from './download-job';
import { runDownload, SilentCacheError } from './download-run';
import { pauseWorkerTileStore } from './worker-pause';

export { type DownloadJob, type DownloadJobEvent, listDownloadJobs };

/** For a browser that doesn't answer for its caches, in ms. */
const deletionPatience = 5000;

const state = moduleState(() => ({
  running: null as { id: string; stop: AbortController } | null,
  /** Jobs that this page is done with, even if the store could not take it in. */
  ended: new Set<string>(),
}));

// Events

const listeners = createListeners<[DownloadJobEvent]>('download-listener');
/** To the other tabs: a download may be run by another tab than the one that shows it. */
const channel = new BroadcastChannel('quarlith-downloads');

channel.onmessage = ({ data: event }: MessageEvent<DownloadJobEvent>) => {
  if (event.type === 'cancelled') stopRun(event.id);
  if (event.type === 'queued') void pumpDownloadJobs(); // stands by in case the other tab is closed
  listeners.tell(event);
};

export const onDownloadJobEvent = listeners.add;

export function emitDownloadJobEvent(event: DownloadJobEvent): void {
  listeners.tell(event);
  channel.postMessage(event);
}

// Queue

export type DownloadRequest = ArchiveBounds &
  Pick<DownloadJob, 'urlTemplate' | 'minZoom' | 'maxZoom'> &
  Partial<
    Pick<
      DownloadJob,
      | 'name'
      | 'tileType'
      | 'tileCompression'
      | 'extraMetadata'
      | 'attribution'
      | 'kind'
      | 'sourceKey'
      | 'concurrency'
      | 'notSaved'
    >
  >;

/** Gives the id of the new job. */
export async function queueDownloadJob(request: DownloadRequest): Promise<string> {
  const { urlTemplate, minLat, minLon, maxLat, maxLon, minZoom, maxZoom } = request;
  if (!urlTemplate) throw new Error('urlTemplate required');
  const id = makeRandomId();
  const now = Date.now();
  const job: DownloadJob = {
    id,
    status: 'queued',
    name: request.name || defaultAreaName(id),
    urlTemplate,
    bounds: { minLat, minLon, maxLat, maxLon },
    minZoom,
    maxZoom,
    tileType: request.tileType ?? 2,
    tileCompression: request.tileCompression ?? 1,
    extraMetadata: request.extraMetadata ?? null,
    attribution: request.attribution ?? '',
    kind: request.kind ?? 'tiles',
    sourceKey: request.sourceKey ?? null,
    concurrency: request.concurrency ?? 4,
    notSaved: request.notSaved,
    total: 0,
    fetched: 0,
    bytes: 0,
    createdAt: now,
    updatedAt: now,
  };
  await downloadJobStore.setItem(id, job);
  emitDownloadJobEvent({ type: 'queued', job });
  void pumpDownloadJobs();
  return id;
}

/** At start-up, once it is known where archives are stored. */
export const resumeDownloadJobs = (): void => void pumpDownloadJobs();

/** Runs every job that waits. Another call waits for its turn, and finds what came in meanwhile. */
const pumpDownloadJobs = (): Promise<void> =>
  attempt('download-queue', () =>
    navigator.locks.request('quarlith-downloads', async () => {
      for (let job = await firstPendingJob(); job; job = await firstPendingJob()) await runDownloadJob(job);
    }),
  );

/** The one that is running or will be next. To the holder of the lock, one that is marked as running was cut off. */
export const firstPendingJob = async (): Promise<DownloadJob | undefined> =>
  (await listDownloadJobs()).find(
    ({ id, status }) => (status === 'queued' || status === 'running') && !state.ended.has(id),
  );

async function runDownloadJob(job: DownloadJob): Promise<void> {
  const stop = new AbortController();
  state.running = { id: job.id, stop };
  let isPacking = false;
  /** To the next start, as after a crash. */
  let isPostponed = false;
  const save = async () => {
    if (!(await saveDownloadJob(job))) stop.abort();
  };
  job.status = 'running';
  pauseWorkerTileStore(true);
  try {
    await save();
    stop.signal.throwIfAborted();
    emitDownloadJobEvent({ type: 'running', job });
    // A page can be closed between the saving of the archive and the end of its job.
    const record =
      (await findArchive(job.id)) ??
      (await runDownload(job, stop.signal, (phase, pack) => {
        if (stop.signal.aborted) return; // the requests under way end after the job
        isPacking = phase === 'packing';
        save().catch(() => {}); // the next one comes soon
        emitDownloadJobEvent({ type: 'progress', job, phase, ...(pack && { pack }) });
      }));
    // A job that the store doesn't let go is ended by the next start.
    if (!(await takeDownloadJob(job.id).catch(() => true))) {
      await deleteArchive(job.id);
      stop.abort();
      stop.signal.throwIfAborted();
    }
    Object.assign(job, { status: 'done', bytes: record.size, warning: String(record.sourceMeta?.warning ?? '') });
    emitDownloadJobEvent({ type: 'done', job, record });
  } catch (error) {
    isPostponed = error instanceof SilentCacheError && !stop.signal.aborted;
    if (isPostponed) emitDownloadJobEvent({ type: 'error', job, error: errorText(error), quotaExceeded: false });
    else if (!stop.signal.aborted) await failDownloadJob(job, error);
    else if (isPacking) emitDownloadJobEvent({ type: 'cancelled', id: job.id });
  } finally {
    state.ended.add(job.id);
    state.running = null;
    pauseWorkerTileStore(false);
    if (!isPostponed) await deleteScratchCache(job.id);
  }
}

async function failDownloadJob(job: DownloadJob, cause: unknown): Promise<void> {
  const failure = await toStorageFullError(cause);
  const error = errorText(failure);
  const quotaExceeded = (failure as { quotaExceeded?: boolean } | null)?.quotaExceeded === true;
  Object.assign(job, { status: 'error', error, quotaExceeded });
  await deleteScratchCache(job.id); // a full storage may need the room to take in the failure
  await saveDownloadJob(job).catch(() => {});
  emitDownloadJobEvent({ type: 'error', job, error, quotaExceeded });
}

async function deleteScratchCache(id: string): Promise<void> {
  const deletion = caches.delete(scratchCacheName(id)).catch(() => {}); // the sweep takes it
  await Promise.race([deletion, wait(deletionPatience)]);
}

// Cancel

function stopRun(id: string): void {
  if (state.running?.id === id) state.running.stop.abort();
}

/** Nothing of a waiting or running download is kept. One that has just been saved stays. */
export async function cancelDownloadJob(id: string): Promise<void> {
  if (!(await takeDownloadJob(id))) return;
  stopRun(id);
  await deleteScratchCache(id);
  emitDownloadJobEvent({ type: 'cancelled', id });
}
