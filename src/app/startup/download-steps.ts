/*
 * Connects the map downloads with the page: it listens for the events of download jobs, tells the
 * user how each one ended, and takes up unfinished jobs at start-up. A finished job also reloads
 * the list of archives and lets the tile budget be enforced, neither of which is waited for.
 * followDownloads has to run before resumeDownloads, so that a resumed job which ends at once
 * still finds its listener.
 */
import { loadOfflineArchives } from '../../archives/archive-list';
import { probeNativeArchives } from '../../archives/native-archive-store';
import { timeBootPhase } from '../../core/boot-trace';
import { attempt, recordError } from '../../core/error-log';
import { formatBytes } from '../../core/format-bytes';
import { translateText } from '../../core/i18n/translation';
import type { DownloadJobEvent } from '../../offline/downloads/download-job';
import { showToast } from '../../ui/toasts';

/**
 * A warning is joined to the message as a further sentence and keeps the toast for 12 seconds
 * instead of 5. With notSaved, its text goes on a line of its own, and the toast stays for 12
 * seconds with or without a warning.
 */
function onDownloadDone({ job, record }: DownloadJobEvent & { type: 'done' }): void {
  void loadOfflineArchives();
  const words = { v: record.name || 'download', v2: formatBytes(record.size) };
  const message = translateText('Map saved: "{v}" — {v2}', words);
  const whole = job.warning ? `${message}. ${job.warning}` : message;
  if (job.notSaved) showToast(`${whole}\n${job.notSaved}`, { type: 'warn', duration: 12_000 });
  else showToast(whole, { type: 'warn', duration: job.warning ? 12_000 : 5000 });
  import('../../offline/tiles/tile-budget').then(({ enforceBudget }) => enforceBudget()).catch(() => {}); // the next pass makes room
}

function onDownloadFailed({ error, quotaExceeded }: DownloadJobEvent & { type: 'error' }): void {
  // A full storage is recorded as a warning and its text is shown as it comes. Any other error is
  // translated by itself first and then put into the translated sentence.
  recordError(`map download failed: ${error}`, 'download-job', quotaExceeded ? 'warn' : 'error');
  if (quotaExceeded) {
    showToast(error, { type: 'warn', duration: 12_000 });
  } else {
    const message = translateText('Map download failed: {error}', { error: translateText(error) });
    showToast(message, { type: 'error', duration: 6000 });
  }
}

export const followDownloads = (): Promise<void> =>
  attempt('follow-downloads', async () => {
    // Imported inside attempt, so a module that can't be loaded is handled there and doesn't stop
    // the start-up.
    const { onDownloadJobEvent } = await import('../../offline/downloads/download-jobs');
    onDownloadJobEvent((event) => {
      if (event.type === 'done') onDownloadDone(event);
      if (event.type === 'error') onDownloadFailed(event);
    });
  });

/**
 * The result is only logged here, with the free space or the reason why native storage can't be
 * used.
 */
async function findNativeArchives(): Promise<void> {
  const probe = await timeBootPhase('probeNativeArchives', probeNativeArchives);
  console.log(
    probe.available
      ? `[archives] native storage available (${formatBytes(probe.freeBytes)} free)`
      : `[archives] native storage unavailable (${probe.reason}) — using OPFS`,
  );
}

/**
 * The two attempts are separate so that a failed probe doesn't keep the downloads from being
 * resumed. The probe is awaited, so it has ended before any job starts again.
 */
export async function resumeDownloads(): Promise<void> {
  await attempt('probe-native-archives', findNativeArchives);
  await attempt('resume-downloads', async () => {
    const { resumeDownloadJobs } = await import('../../offline/downloads/download-jobs');
    resumeDownloadJobs();
  });
}
