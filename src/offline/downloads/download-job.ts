/** What is kept of a download until its archive is saved, so that it survives a closed page. */
import type { ArchiveBounds, ArchiveKind, ArchiveMetadata, ArchiveRecord } from '../../archives/archive-record';
import { downloadJobStore } from '../../archives/offline-stores';
import type { PmtilesProgress } from '../../archives/pmtiles-writer';
import { DOWNLOAD_CACHE_PREFIX } from '../../core/tile-caches';

export type DownloadJob = {
  /** Also the id of the archive that the job makes. */
  id: string;
  status: 'queued' | 'running' | 'done' | 'error';
  name: string;
  urlTemplate: string;
  bounds: ArchiveBounds;
  minZoom: number;
  maxZoom: number;
  /** The PMTiles code: 1 for vector tiles, 2 to 5 for images. */
  tileType: number;
  /** 1 for none, 2 for gzip. */
  tileCompression: number;
  extraMetadata: ArchiveMetadata | null;
  attribution: string;
  kind: ArchiveKind;
  /** The basemap that is saved. */
  sourceKey: string | null;
  concurrency: number;
  /** Ends the message that the map is saved: a line that names what was on the map and isn't saved with it. */
  notSaved?: string;
  /** Planned tiles; 0 until planned. */
  total: number;
  /** Planned tiles dealt with, also those that could not be had. */
  fetched: number;
  /** Of the archive, once it is done. */
  bytes: number;
  createdAt: number;
  updatedAt: number;
  /** Of an archive that lacks many of its tiles. */
  warning?: string;
  error?: string;
  quotaExceeded?: boolean;
};

/** `waiting` is for the network. */
export type DownloadPhase = 'planning' | 'downloading' | 'waiting' | 'packing';

export type DownloadJobEvent =
  | { type: 'queued' | 'running'; job: DownloadJob }
  | { type: 'progress'; job: DownloadJob; phase: DownloadPhase; pack?: PmtilesProgress }
  | { type: 'done'; job: DownloadJob; record: ArchiveRecord }
  | { type: 'error'; job: DownloadJob; error: string; quotaExceeded: boolean }
  | { type: 'cancelled'; id: string };

/** Oldest first. */
export async function listDownloadJobs(): Promise<DownloadJob[]> {
  const jobs: DownloadJob[] = [];
  await downloadJobStore.iterate<DownloadJob, void>((job) => void jobs.push(job));
  return jobs.sort((a, b) => (a.createdAt || 0) - (b.createdAt || 0));
}

/** Stores the progress of a job. False when the job is gone: it was cancelled, and nothing may bring it back. */
export const saveDownloadJob = (job: DownloadJob): Promise<boolean> =>
  downloadJobStore.runStep(async (step) => {
    if (!(await step.get(job.id))) return false;
    job.updatedAt = Date.now();
    await step.put(job.id, job);
    return true;
  });

/**
 * Removes a job. False when it was gone already: of two that end a job, one is told that it did. A step that loses its
 * connection runs again, and may then find its own removal done.
 */
export async function takeDownloadJob(id: string): Promise<boolean> {
  let wasThere = false;
  await downloadJobStore.runStep(async (step) => {
    if (!(await step.get(id))) return;
    wasThere = true;
    await step.remove(id);
  });
  return wasThere;
}

/** Holds the tiles of a job until they are in its archive. */
export const scratchCacheName = (id: string): string => DOWNLOAD_CACHE_PREFIX + id;
