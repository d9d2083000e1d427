/** Work that the first minutes don't need, started later and, where it is heavy, while the page is idle. */
import { timeBootPhase } from '../../core/boot-trace';
import { formatBytes } from '../../core/format-bytes';
import { scheduleIdleTask } from '../../core/timing';
import { seedArchives } from './data-steps';
import { sendTelemetryPing } from './usage-ping';

/** Nothing depends on these jobs, and each runs again at the next start: their failures are ignored. */
function startAfter(job: () => unknown, delay: number): void {
  // The await inside the try catches a rejected promise as well as a direct throw; without it a
  // failing asynchronous job would end as an unhandled rejection.
  setTimeout(async () => {
    try {
      await job();
    } catch {
      // See above.
    }
  }, delay);
}

/**
 * The module is imported when the task runs and not with this file, so its code doesn't burden the
 * start.
 */
async function openPoints(): Promise<void> {
  const { initPoiTiles } = await import('../../overlays/points/poi-layers');
  await timeBootPhase('initPoiTiles', initPoiTiles);
}

/**
 * The delays given to startAfter all count from this call, not from the end of the job before: a
 * slow seeding doesn't push the others back, and jobs can overlap. Even a delay of 0 lets the
 * current start-up step finish first.
 */
export function scheduleFirstJobs(): void {
  startAfter(seedArchives, 0);
  scheduleIdleTask('poi-tiles-boot', openPoints, 1200, 3000);
  startAfter(async () => (await import('../../offline/tiles/world-warm-up')).warmWorldTiles(), 6000);
  // The promise is returned so that startAfter waits for it and swallows its failure too.
  startAfter(async () => {
    const { enforceBudget } = await import('../../offline/tiles/tile-budget');
    return timeBootPhase('enforceBudget', enforceBudget);
  }, 8000);
  startAfter(sendTelemetryPing, 18_000);
}

/**
 * Reports only when something was removed, so an ordinary start leaves no line in the console.
 */
async function sweepCaches(): Promise<void> {
  const { sweepOrphanDownloadCaches } = await import('../../offline/downloads/archive-sweep');
  const reclaimed = await timeBootPhase('sweepOrphanDownloadCaches', sweepOrphanDownloadCaches);
  if (reclaimed > 0) console.log(`[archives] reclaimed ${reclaimed} orphan download cache(s)`);
}

async function sweepArchives(): Promise<void> {
  const { sweepOrphanArchiveFiles } = await import('../../offline/downloads/archive-sweep');
  await timeBootPhase('sweepOrphanArchiveFiles', sweepOrphanArchiveFiles);
}

/**
 * The legacy files are counted apart from the staged exports. With 3 deleted and 2 legacy the line
 * says 3 staged exports with their size, then ", 2 legacy"; with none of either it stays silent.
 */
async function sweepExports(): Promise<void> {
  const { sweepNativeStorage } = await import('../../core/exports-folder');
  const { deleted, bytes, legacy } = await timeBootPhase('sweepNativeStorage', sweepNativeStorage);
  if (deleted + legacy === 0) return;
  const older = legacy > 0 ? `, ${legacy} legacy` : '';
  console.log(`[native-storage] reclaimed ${deleted} staged export(s) (${formatBytes(bytes)})${older}`);
}

/**
 * In the start-up sequence this comes after resumeDownloads, so downloads that can be resumed are
 * taken up before the sweeps are even scheduled.
 */
export function scheduleSweeps(): void {
  scheduleIdleTask('sweep-orphan', sweepCaches, 12_000);
  scheduleIdleTask('sweep-orphan-archives', sweepArchives, 13_000);
  scheduleIdleTask('sweep-native', sweepExports, 14_000);
}
