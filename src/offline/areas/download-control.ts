/**
 * The download that is under way, as the region dialog and the area panel show it: its start, its progress and its stop
 * buttons. It can also have been started elsewhere, or before the page was loaded.
 */
import type { ArchiveBounds } from '../../archives/archive-record';
import type { TileArea } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { qConfirm } from '../../ui/dialogs';
import { draw, html, icon, nothing } from '../../ui/markup';
import { showToast } from '../../ui/toasts';
import {
  cancelDownloadJob,
  type DownloadJob,
  type DownloadJobEvent,
  firstPendingJob,
  onDownloadJobEvent,
  queueDownloadJob,
} from '../downloads/download-jobs';
import { showDownloadBlockedDialog } from './blocked-download';
import { downloadBlockMessage, resolveDownloadSource, toDownloadRequest, type UsableSource } from './download-source';
import { estimateSize, wholeMegabytes } from './size-estimate';

/** The ids of the elements that a download changes. */
export type DownloadScreen = { button: string; progress: string; notice: string };

export const areaScreen: DownloadScreen = {
  button: 'areaDownloadBtn',
  progress: 'areaDownloadProgress',
  notice: 'areaDownloadBlock',
};
export const regionScreen: DownloadScreen = {
  button: 'regionDownloadBtn',
  progress: 'regionDownloadProgress',
  notice: 'regionDlBlock',
};

const screens = [areaScreen, regionScreen];

const state = moduleState(() => ({
  isFollowing: false,
  /** Shown, and stopped by the stop buttons. */
  activeDownloadJobId: null as string | null,
  /** Between the press and the start of the download. */
  isStarting: false,
  /** A late event must not bring an ended download back. */
  ended: new Set<string>(),
  /** What follows on the downloads that were started here. */
  onDone: new Map<string, () => void>(),
}));

export const isDownloadRunning = (): boolean => state.activeDownloadJobId !== null || state.isStarting;

/** For a screen that opens: it shows the first download that is running or waits, whoever started it. */
export async function showRunningDownload(): Promise<void> {
  if (!isDownloadRunning()) showProgress('');
  setDownloadRunning(state.activeDownloadJobId !== null);
  if (state.isFollowing) return;
  followDownloads();
  const job = await firstPendingJob().catch((error) => void recordError(error, 'download-list'));
  if (job && !isDownloadRunning()) followDownload({ type: 'running', job });
}

function followDownloads(): void {
  if (!state.isFollowing) onDownloadJobEvent(followDownload);
  state.isFollowing = true;
}

/** True, with a message, while another download is under way. */
export function refuseSecondDownload(): boolean {
  if (!isDownloadRunning()) return false;
  const message = translateText('A download is already in progress — wait for it to finish or stop it first');
  showToast(message, { type: 'warn', duration: 6000 });
  return true;
}

// Start

/** What would be fetched, with the words for the question. Null, after a dialog, when the basemap can't be saved. */
export async function planDownload(area: TileArea) {
  const source = await resolveDownloadSource(area, area.minZoom, area.maxZoom);
  if (!source.ok) {
    await showDownloadBlockedDialog(source.reason);
    return null;
  }
  const { minZ, maxZ, layerName, isVector } = source;
  const estimate = estimateSize({ ...area, minZoom: minZ, maxZoom: maxZ }, isVector);
  const words = {
    v: formatNumber(estimate.tiles),
    estMB: wholeMegabytes(estimate),
    layerName,
    v2: isVector ? translateText(' (vector)') : '',
    minZ,
    maxZ,
  };
  return { source, bytes: estimate.bytes, words };
}

export type AreaDownload = {
  name: string;
  source: UsableSource;
  bounds: ArchiveBounds;
  /** A line that names what is on the map and can't be saved. */
  notSaved?: string;
  /** Shown when the download has begun. */
  startMessage: string;
  /** Runs when the archive is saved. */
  onDone?(): void;
};

/** True when the download has begun. */
export async function startDownload({
  name,
  source,
  bounds,
  notSaved,
  startMessage,
  onDone,
}: AreaDownload): Promise<boolean> {
  if (refuseSecondDownload()) return false;
  followDownloads();
  state.isStarting = true;
  for (const { button } of screens) setDisabled(button, true);
  showProgress(translateText('Planning…'));
  try {
    const id = await queueDownloadJob({ ...toDownloadRequest(source, bounds, name), notSaved });
    if (onDone) state.onDone.set(id, onDone);
  } catch (error) {
    recordError(error, 'download-start');
    showProgress(`✗ ${errorText(error)}`);
    showToast(translateText('Could not start download: {error}', { error: errorText(error) }), {
      type: 'error',
      duration: 6000,
    });
    state.isStarting = false;
    setDownloadRunning(false);
    return false;
  }
  state.isStarting = false;
  showToast(startMessage, { type: 'warn', duration: 5000 });
  return true;
}

// Progress

/** Downloads run one after another: each is shown from its start to its end. */
function followDownload(event: DownloadJobEvent): void {
  const id = event.type === 'cancelled' ? event.id : event.job.id;
  const isEnd = event.type === 'done' || event.type === 'error' || event.type === 'cancelled';
  const shown = state.activeDownloadJobId;
  if (state.ended.has(id)) return;
  if (isEnd) state.ended.add(id);
  if (shown !== id && (isEnd || (event.type === 'queued' && shown !== null))) return;
  state.activeDownloadJobId = isEnd ? null : id;
  if (shown !== state.activeDownloadJobId) setDownloadRunning(!isEnd);
  showProgress(describeProgress(event), doneFraction(event));
  if (event.type === 'done') state.onDone.get(id)?.();
  if (isEnd) state.onDone.delete(id);
  // Said here, since a download that is just being saved can't be stopped any more.
  if (event.type === 'cancelled') showToast(translateText('Download canceled'), { type: 'warn', duration: 3000 });
}

function describeProgress(event: DownloadJobEvent): string {
  switch (event.type) {
    case 'queued':
      return translateText('Planning…');
    case 'running':
      return describeJob(event.job);
    case 'progress': {
      const { job, phase, pack } = event;
      if (phase === 'planning') return translateText('Planning… {v} tiles', { v: formatNumber(job.total) });
      if (phase === 'waiting') return translateText('Waiting for the network…');
      if (phase === 'packing') return translateText('Packing archive… {v}', { v: formatBytes(pack?.bytes ?? 0) });
      return describeJob(job);
    }
    case 'done': {
      const { job, record } = event;
      const size = formatBytes(record.size);
      const warning = job.warning || record.sourceMeta?.warning;
      return warning
        ? translateText('⚠ Saved {size} with gaps — {warning}', {
            size,
            warning: String(warning),
          })
        : translateText('✓ Saved {size} — see "My Maps" in the layer dropdown', { size });
    }
    case 'error':
      return `✗ ${translateText(event.error)}`;
    case 'cancelled':
      return translateText('Canceled');
  }
}

/** Of a download that was cut off, the figures are there before it goes on. */
function describeJob({ total, fetched }: DownloadJob): string {
  if (total === 0) return translateText('Planning…');
  if (!isOnline()) return translateText('Waiting for the network…');
  return translateText('Downloading {v} / {v2} tiles…', { v: formatNumber(fetched), v2: formatNumber(total) });
}

function doneFraction(event: DownloadJobEvent): number | undefined {
  const isFetching = event.type === 'running' || (event.type === 'progress' && event.phase === 'downloading');
  return isFetching && event.job.total > 0 ? event.job.fetched / event.job.total : undefined;
}

/** An empty text clears the line. */
function showProgress(text: string, fraction?: number): void {
  const line = html`${text}<progress class="area-progress-bar" ?hidden=${fraction === undefined} value=${fraction ?? 0}></progress>`;
  for (const { progress } of screens) draw(progress, text ? line : nothing);
}

// Controls

const setDisabled = (button: string, isDisabled: boolean): void =>
  void document.getElementById(button)?.toggleAttribute('disabled', isDisabled);

const setHidden = (id: string, isHidden: boolean): void =>
  void document.getElementById(id)?.toggleAttribute('hidden', isHidden);

/** The area panel's second button closes the selection, or stops the download while there is one. */
function setDownloadRunning(isRunning: boolean): void {
  setHidden('regionDownloadCancel', !isRunning);
  for (const { notice, button } of screens) {
    setDisabled(button, isRunning);
    showOfflineBlockNotice(notice, button);
  }
  const button = document.getElementById('areaSelectCancelBtn');
  if (!button) return;
  button.classList.toggle('is-stop', isRunning);
  button.dataset.click = isRunning ? 'cancelActiveDownload' : 'cancelAreaSelect';
  const label = isRunning ? translateText('Stop download') : translateText('Cancel');
  draw(button, html`${icon('close')}<span>${label}</span>`);
}

/** Says why the basemap can't be saved, and answers the same text; empty when it can. */
export function showOfflineBlockNotice(notice: string, button: string): string {
  const reason = downloadBlockMessage();
  draw(notice, html`${reason}`);
  setHidden(notice, !reason);
  if (!isDownloadRunning()) setDisabled(button, reason !== '');
  return reason;
}

export async function cancelActiveDownload(): Promise<void> {
  const id = state.activeDownloadJobId;
  if (id === null) {
    showToast(translateText('No download is running'), { type: 'warn' });
    return;
  }
  const question = translateText(
    'Stop this download? Tiles fetched so far are discarded and the area will not be saved.',
  );
  const answer = await qConfirm(question, {
    title: translateText('Cancel download'),
    danger: true,
    okLabel: translateText('Stop download'),
  });
  if (!answer || state.activeDownloadJobId !== id) return;
  try {
    await cancelDownloadJob(id);
  } catch (error) {
    recordError(error, 'download-cancel');
    showToast(translateText('Could not cancel the download: {error}', { error: errorText(error) }), {
      type: 'error',
      duration: 6000,
    });
  }
}
