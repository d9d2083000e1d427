/**
 * The one download that the region dialog and the area panel can have under way: its start, its progress on their
 * screens, and its stop buttons.
 */
import type { ArchiveBounds } from '../../archives/archive-record';
import type { TileArea } from '../../archives/tile-maths';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { qConfirm } from '../../ui/dialogs';
import { draw, html, icon, nothing } from '../../ui/markup';
import { showToast } from '../../ui/toasts';
import {
  cancelDownloadJob,
  type DownloadJobEvent,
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

const state = moduleState(() => ({
  activeDownloadJobId: null as string | null,
  activeDownloadUnsubscribe: null as (() => void) | null,
  /** Between the press and the id of the job. */
  isStarting: false,
}));

export const isDownloadRunning = (): boolean => state.activeDownloadJobId !== null || state.isStarting;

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
  /** Shown when the download has begun. */
  startMessage: string;
  screen: DownloadScreen;
  /** Runs when the archive is saved. */
  onDone?(): void;
};

/** True when the download has begun. */
export async function startDownload(download: AreaDownload): Promise<boolean> {
  const { name, source, bounds, screen } = download;
  if (refuseSecondDownload()) return false;
  state.isStarting = true;
  setDisabled(screen.button, true);
  showProgress(screen, translateText('Planning…'));
  try {
    state.activeDownloadJobId = await queueDownloadJob(toDownloadRequest(source, bounds, name));
  } catch (error) {
    recordError(error, 'download-start');
    showProgress(screen, `✗ ${errorText(error)}`);
    showToast(translateText('Could not start download: {error}', { error: errorText(error) }), {
      type: 'error',
      duration: 6000,
    });
    finishDownload();
    return false;
  }
  state.isStarting = false;
  setDownloadRunning(true);
  showToast(download.startMessage, { type: 'warn', duration: 5000 });
  const id = state.activeDownloadJobId;
  state.activeDownloadUnsubscribe = onDownloadJobEvent((event) => {
    if (('job' in event ? event.job.id : event.id) === id) followDownload(event, download);
  });
  return true;
}

// Progress

function followDownload(event: DownloadJobEvent, { screen, onDone }: AreaDownload): void {
  const text = describeProgress(event);
  if (text !== undefined) showProgress(screen, text, doneFraction(event));
  if (event.type !== 'done' && event.type !== 'error' && event.type !== 'cancelled') return;
  finishDownload();
  if (event.type === 'done') onDone?.();
  // Said here, since a download that is just being saved can't be stopped any more.
  if (event.type === 'cancelled') showToast(translateText('Download canceled'), { type: 'warn', duration: 3000 });
}

function describeProgress(event: DownloadJobEvent): string | undefined {
  switch (event.type) {
    case 'progress': {
      const { job, phase, pack } = event;
      const v = formatNumber(job.total);
      if (phase === 'planning') return translateText('Planning… {v} tiles', { v });
      if (phase === 'packing')
        return translateText('Packing archive… {v}', {
          v: formatBytes(pack?.bytes ?? 0),
        });
      return translateText('Downloading {v} / {v2} tiles…', {
        v: formatNumber(job.fetched),
        v2: v,
      });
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

const doneFraction = (event: DownloadJobEvent): number | undefined =>
  event.type === 'progress' && event.phase === 'downloading' && event.job.total > 0
    ? event.job.fetched / event.job.total
    : undefined;

/** An empty text clears the line. */
export function showProgress({ progress }: DownloadScreen, text: string, fraction?: number): void {
  const line = html`${text}<progress class="area-progress-bar" ?hidden=${fraction === undefined} value=${fraction ?? 0}></progress>`;
  draw(progress, text ? line : nothing);
}

function finishDownload(): void {
  state.activeDownloadUnsubscribe?.();
  Object.assign(state, { activeDownloadUnsubscribe: null, activeDownloadJobId: null, isStarting: false });
  setDownloadRunning(false);
  for (const screen of [areaScreen, regionScreen]) showOfflineBlockNotice(screen.notice, screen.button);
}

// Controls

const setDisabled = (button: string, isDisabled: boolean): void =>
  void document.getElementById(button)?.toggleAttribute('disabled', isDisabled);

const setHidden = (id: string, isHidden: boolean): void =>
  void document.getElementById(id)?.toggleAttribute('hidden', isHidden);

/** The area panel's second button closes the selection, or stops the download while there is one. */
export function setDownloadRunning(isRunning: boolean): void {
  setHidden('regionDownloadCancel', !isRunning);
  setDisabled(areaScreen.button, isRunning);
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
