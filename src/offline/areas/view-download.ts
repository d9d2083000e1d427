/** Saves what is on the screen for offline use: a vector basemap as an archive, map images in the tile cache. */

import type { ArchiveBounds } from '../../archives/archive-record';
import { errorText } from '../../core/error-text';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { isOnline } from '../../core/network';
import { resolveSourceBaseKey } from '../../map/basemaps/layer-catalogue';
import { currentMap, getViewBounds } from '../../map/map-view';
import { qConfirm } from '../../ui/dialogs';
import { closePanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { firstPendingJob, onDownloadJobEvent, queueDownloadJob } from '../downloads/download-jobs';
import { hideDownloadProgress, setTileDownloadCancel, showDownloadProgress } from '../tiles/download-progress';
import {
  type OverlayDownloadSource,
  planSavedTiles,
  type SavedTiles,
  saveTiles,
  viewZooms,
  zoomsBetween,
} from '../tiles/saved-tiles';
import { enforceBudget } from '../tiles/tile-budget';
import { baseTileSource } from '../tiles/tile-sources';
import { showDownloadBlockedDialog } from './blocked-download';
import {
  downloadBlockMessage,
  resolveDownloadSource,
  toDownloadRequest,
  type UsableSource,
  vectorTopZoom,
} from './download-source';
import { dateLineNotice, splitAtDateLine } from './grid-area';
import { joinLines, listDownloadableOverlays, toDownload } from './saved-overlays';
import { estimateSize, wholeMegabytes } from './size-estimate';

/**
 * Up to and including this many tiles, a view is fetched without a question; 3001 would ask.
 */
const unaskedTiles = 3000;
/**
 * How many tiles `saveTiles` takes at a time, for a view here and for overlays alone below. After
 * a stop, the group under way still finishes.
 */
const viewGroup = 6;
const overlayGroup = 5;
const imageTile = 15; // kB, the usual size

export async function saveOverlayTilesForArea(
  bounds: ArchiveBounds,
  minZoom: number,
  maxZoom: number,
  sources: OverlayDownloadSource[],
): Promise<SavedTiles> {
  // Zooms are limited for each source by itself: a request for 0 to 14 becomes 1 to 12 for an
  // overlay whose tiles end at 12, while another may go on to 14.
  const urls = planSavedTiles(sources, bounds, (source) =>
    zoomsBetween(Math.max(1, minZoom), Math.min(maxZoom, source.maxZoom)),
  );
  // Also returned when the user stopped the download, so a caller can't tell that from an area
  // without tiles.
  const nothing = { total: 0, saved: 0, errors: 0 };
  if (urls.length === 0) return nothing;
  const result = await saveWithCard(urls, overlayGroup, (words) =>
    translateText('Overlays: {done} / {total} tiles', words),
  );
  // Not awaited, so the caller has its result without waiting for old tiles to be cleared. Skipped
  // after a stop.
  if (result) void enforceBudget();
  return result ?? nothing;
}

/** Null when the user stopped it. */
async function saveWithCard(
  urls: string[],
  groupSize: number,
  describe: (words: { done: string; total: string }) => string,
): Promise<SavedTiles | null> {
  // Closing the card merely sets this flag. The progress callback reads it at its next call and
  // returns false, which tells `saveTiles` to stop.
  let isCancelled = false;
  setTileDownloadCancel(() => {
    isCancelled = true;
  });
  try {
    const result = await saveTiles(urls, groupSize, (done) => {
      // Comes before the drawing, or a card that the user has closed would appear again.
      if (isCancelled) return false;
      const words = { done: formatNumber(done), total: formatNumber(urls.length) };
      showDownloadProgress(done, urls.length, describe(words));
      return true;
    });
    // Tiles fetched before the stop stay in the cache, but their count is dropped.
    return isCancelled ? null : result;
  } finally {
    // In `finally`, so that the card goes away after an error too.
    hideDownloadProgress();
  }
}

// The view

export async function downloadCurrentArea(): Promise<void> {
  if (!isOnline()) {
    showToast(translateText('Connect to the internet before downloading maps'), { type: 'warn' });
    return;
  }
  const view = getViewBounds();
  // A map between two levels counts as the lower one, 12.7 as 12.
  const zoom = Math.floor(currentMap()?.getZoom() ?? 0);
  if (!view) return;
  const key = resolveSourceBaseKey();
  const basemap = baseTileSource(key);
  const { list, notSaved } = listDownloadableOverlays();
  // The basemap comes first if its images can be saved. For a vector basemap the list is meant for
  // the overlays, which follow once its own download is queued.
  const sources = [...(basemap ? [toDownload(basemap)] : []), ...list];
  // Declining the vector archive ends everything, overlays included, since its question announced
  // them as well.
  if (key.startsWith('vector:') && !(await downloadVectorView(view, zoom, sources, notSaved))) return;
  if (sources.length > 0) await saveView(view, zoom, sources, notSaved);
  else if (!key.startsWith('vector:')) {
    // No dialog for a vector basemap, because `downloadVectorView` has already told the user why
    // it can't be saved.
    const reason = downloadBlockMessage(key) || translateText('Could not find a tile URL for this map.');
    await showDownloadBlockedDialog(reason);
  }
}

// A vector basemap

/** False when the user changed their mind. */
async function downloadVectorView(
  view: ArchiveBounds,
  zoom: number,
  overlays: OverlayDownloadSource[],
  notSaved: string,
): Promise<boolean> {
  const [bounds, otherSide] = splitAtDateLine(view);
  // One level closer than the screen shows, as far as vector tiles go: zoom 9 asks for 0 to 10.
  // The source found may have its own top level, `maxZ`, which the question then states.
  const source = await resolveDownloadSource(bounds, 0, Math.min(zoom + 1, vectorTopZoom));
  if (source.ok) {
    const question = joinLines(describeVectorDownload(source, bounds, overlays), notSaved);
    const text = otherSide ? `${question}\n\n${dateLineNotice()}` : question;
    const title = translateText('Download vector area');
    if (!(await qConfirm(text, { title, okLabel: translateText('Download') }))) return false;
    await startVectorDownload(source, bounds, notSaved);
  } else if (overlays.length > 0) {
    // A toast is enough here, as the overlays are still saved after it. With nothing else to save,
    // the reason gets a dialog.
    showToast(source.reason, { type: 'warn', duration: 7000 });
  } else {
    await showDownloadBlockedDialog(source.reason);
  }
  // True even when there was no usable source: just a refusal by the user keeps the caller from
  // going on to the overlays.
  return true;
}

function describeVectorDownload(
  { layerName, maxZ }: UsableSource,
  bounds: ArchiveBounds,
  overlays: OverlayDownloadSource[],
): string {
  // Counted from zoom 0, like the request, so the tiles in the question are those for the whole
  // archive and not for the visible level alone.
  const estimate = estimateSize({ ...bounds, minZoom: 0, maxZoom: maxZ }, true);
  const overlayLine = translatePlural(
    'Active overlay layer ({names}) will be saved right after.',
    'Active overlay layers ({names}) will be saved right after.',
    overlays.length,
    { names: listNames(overlays) },
  );
  return translateText(
    'Download the current view as an offline vector archive?\n\n{v} tiles (~{estMB} MB)\n{layerName} · z{minZ}–{maxZ}{withOverlays}',
    {
      v: formatNumber(estimate.tiles),
      estMB: wholeMegabytes(estimate),
      layerName,
      minZ: 0,
      maxZ,
      withOverlays: overlays.length > 0 ? `\n\n${overlayLine}` : '',
    },
  );
}

const listNames = (sources: OverlayDownloadSource[]): string => sources.map(({ name }) => name).join(', ');

async function startVectorDownload(source: UsableSource, bounds: ArchiveBounds, notSaved: string): Promise<void> {
  // Errors end here, so a vector download that can't be queued doesn't keep the overlays from
  // being saved.
  try {
    const name = `${source.layerName} · viewport · z0–${source.maxZ}`;
    // Has to be asked before the new job is queued, which would otherwise be found itself and
    // reported as another download to wait for.
    const earlier = await firstPendingJob();
    const id = await queueDownloadJob({ ...toDownloadRequest(source, bounds, name), notSaved });
    followVectorDownload(id);
    const message = earlier
      ? translateText('Waiting for another download…')
      : translateText('Downloading vector tiles in the background — see Layers ▸ My Maps');
    showToast(message, { type: 'warn', duration: 5000 });
  } catch (error) {
    const message = translateText('Could not start vector download: {error}', { error: errorText(error) });
    showToast(message, { type: 'error', duration: 6000 });
  }
}

function followVectorDownload(id: string): void {
  const stop = onDownloadJobEvent((event) => {
    // Events of every job arrive here. A cancelled one carries just the id, the others the whole
    // job.
    if ((event.type === 'cancelled' ? event.id : event.job.id) !== id) return;
    if (event.type === 'done') {
      const message = translateText('Vector archive saved: {v}', { v: event.record.name || 'download' });
      // What is missing is on the screen already, and must stay there.
      if (!event.job.warning && !event.job.notSaved) showToast(message, { type: 'warn', duration: 5000 });
    }
    if (event.type === 'error') {
      const message = translateText('Vector download failed: {error}', { error: translateText(event.error) });
      showToast(message, { type: 'error', duration: 6000 });
    }
    // These three end a job. Without this the listener would stay registered after each download;
    // progress events leave it in place.
    if (['done', 'error', 'cancelled'].includes(event.type)) stop();
  });
}

// Map images

async function saveView(
  view: ArchiveBounds,
  zoom: number,
  sources: OverlayDownloadSource[],
  notSaved: string,
): Promise<void> {
  // The second side is undefined for a view that doesn't cross the date line, and then plans
  // nothing.
  const planSide = (side?: ArchiveBounds) =>
    side ? planSavedTiles(sources, side, ({ maxZoom }) => viewZooms(zoom, maxZoom)) : [];
  // The same tile may be planned for both sides, as at zoom 0, where one tile holds the whole
  // world. The set keeps it from being fetched and counted twice.
  const urls = [...new Set(splitAtDateLine(view).flatMap(planSide))];
  // Browsers offer `caches` on secure pages only. Checked before the question, so nobody agrees to
  // a download that can't be stored.
  if (!globalThis.caches) return showToast(translateText('Offline cache not ready'), { type: 'warn' });
  if (urls.length > unaskedTiles && !(await confirmImageDownload(urls.length, sources, notSaved))) return;
  const starting = translatePlural('Starting ({n} layer)…', 'Starting ({n} layers)…', sources.length);
  // `words` holds text formatted for the locale, so the comparison is with a formatted zero; a
  // plain "0" would not match in a language with other digits.
  const result = await saveWithCard(urls, viewGroup, (words) =>
    words.done === formatNumber(0) ? starting : translateText('{done} / {total} tiles', words),
  );
  if (!result) return showToast(translateText('Download canceled'));
  reportSavedView(result, sources.length, notSaved);
  await enforceBudget();
}

function confirmImageDownload(count: number, sources: OverlayDownloadSource[], notSaved: string): Promise<boolean> {
  // The size is reckoned at 15 kB a tile: 3001 tiles are 45,015 kB, and divided by 1024 that
  // rounds to 44 MB.
  const question = translateText(
    'Download {v} tiles for {toDownload} layer(s)?\nLayers: {layerNames}\nEstimated: ~{estimateMB} MB',
    {
      v: formatNumber(count),
      toDownload: sources.length,
      layerNames: listNames(sources),
      estimateMB: Math.round((count * imageTile) / 1024),
    },
  );
  return qConfirm(joinLines(question, notSaved), {
    title: translateText('Download tiles'),
    okLabel: translateText('Download'),
  });
}

/**
 * One failed tile is enough for the first message, so an area with holes is never called
 * available. The second can say 0 new tiles, when all were there before or the servers have none.
 */
function reportSavedView({ saved, errors }: SavedTiles, layers: number, notSaved: string): void {
  const message =
    errors > 0
      ? translateText('{saved} tiles saved, {errors} failed — parts of this area are missing offline', {
          saved: formatNumber(saved),
          errors: formatNumber(errors),
        })
      : translateText('✓ {saved} new tiles saved across {n} layer(s) — this area is available offline', {
          saved: formatNumber(saved),
          n: layers,
        });
  // Twice as long on the screen when layers are listed as not saved, since there is more to read.
  showToast(joinLines(message, notSaved), { type: 'warn', duration: notSaved ? 12_000 : 6000 });
}

/** From the settings, which would cover the map. */
export async function saveCurrentView(): Promise<void> {
  // Closed first, so that the progress card and any question appear over the map.
  closePanel('settingsModal');
  await downloadCurrentArea();
}
