/** The user frames a part of the map and downloads it: the selection with its panel, from its start to its end. */

import type { ArchiveBounds } from '../../archives/archive-record';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import type { LatLng } from '../../core/geo/lat-lng';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { baseLayerName } from '../../map/basemaps/basemap-table';
import { resolveSourceBaseKey } from '../../map/basemaps/layer-catalogue';
import { type BorrowedView, borrowView, passingMove } from '../../map/camera/borrowed-view';
import { coveredEdges, noteBorrower } from '../../map/camera/free-view';
import * as hooks from '../../map/map-hooks';
import { currentMap, type MapView } from '../../map/map-view';
import { closeLayersPanel } from '../../map/picker/layers-panel';
import { leaveDrawingTool } from '../../objects/drawing/tool-control';
import { endAreaSelection } from '../../objects/store/item-hooks';
import { qConfirm } from '../../ui/dialogs';
import { draw } from '../../ui/markup';
import { closePanel, isDialogOpen, openPanelOver } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import type { OverlayDownloadSource } from '../tiles/saved-tiles';
import { drawAreaSelection, openAreaBox, removeAreaBox, selectedArea } from './area-box';
import { expandAreaSelectPanel } from './area-panel';
import { showDownloadBlockedDialog } from './blocked-download';
import {
  areaScreen,
  isDownloadRunning,
  planDownload,
  refuseSecondDownload,
  showOfflineBlockNotice,
  showRunningDownload,
  startDownload,
} from './download-control';
import { downloadBlockMessage, isVectorKey, sourceTopZoom } from './download-source';
import { joinLines, listDownloadableOverlays } from './saved-overlays';
import { estimateContent, estimateSize } from './size-estimate';
import { checkStorageBeforeDownload } from './storage-check';
import { saveOverlayTilesForArea } from './view-download';
import { readZoomSliders, setZoomSliders, type ZoomSliders } from './zoom-sliders';
import './areas.css';

const sliders: ZoomSliders = { min: 'areaMinZ', max: 'areaMaxZ' };
/** Of the view's height and width, at each side. */
const inset = 0.22;
/** How many zoom levels beyond the map's own are offered at first. */
const deeper = 5;

/**
 * The first controller belongs to no listener; it lets endAreaSelect abort without a check before
 * any selection has begun. The view stays null until a selection has moved the map.
 */
const state = moduleState(() => ({ selecting: new AbortController(), view: null as BorrowedView | null }));

// Start and end

export async function startAreaSelect(): Promise<void> {
  const map = currentMap();
  if (!map) return;
  // A second start keeps the box and the zooms that the user has set, and only brings the panel
  // back.
  if (selectedArea()) {
    reopenAreaSelectPanel();
    return;
  }
  const reason = downloadBlockMessage();
  if (reason) {
    await showDownloadBlockedDialog(reason);
    return;
  }
  // Leaving the tool can take a while and can be declined. The selection is looked up again
  // afterwards, since another call may have opened a box during the wait.
  if (!(await leaveDrawingTool()) || selectedArea()) return;
  const view = map.getBounds();
  // With an inset of 0.22 at both sides the box takes the middle 56 % of the view: a view from
  // 46.0° to 47.0° north gives a box from 46.22° to 46.78°.
  const [height, width] = [view.getNorth() - view.getSouth(), view.getEast() - view.getWest()];
  openAreaBox(
    map,
    {
      minLat: view.getSouth() + height * inset,
      minLon: view.getWest() + width * inset,
      maxLat: view.getNorth() - height * inset,
      maxLon: view.getEast() - width * inset,
    },
    onAreaSelectZoomChange,
  );
  const top = sourceTopZoom();
  // At map zoom 12.6 the upper slider starts at 13 + 5 = 18, or at 14 when the basemap's tiles end
  // there.
  setZoomSliders(sliders, { min: 0, max: Math.min(top, Math.round(map.getZoom()) + deeper), top });
  // Not awaited, so that reading the list of downloads doesn't hold up the panel; progress may
  // therefore appear a little later.
  void showRunningDownload();
  // Needs the box and the sliders in place: without a selected area it returns at once and the
  // estimate would stay as it was.
  onAreaSelectZoomChange();
  reopenAreaSelectPanel();
  // Comes after the panel is opened and expanded, because it measures how much of the map the
  // panel covers.
  showWholeSelection(map);
  listenForEscape();
}

function reopenAreaSelectPanel(): void {
  openPanelOver('areaSelectPanel');
  expandAreaSelectPanel();
}

/** Moves the map so that the panel covers no part of the box: it lies below it on a phone, else at one side. */
function showWholeSelection(map: MapView): void {
  const area = selectedArea();
  const panel = document.getElementById('areaSelectPanel');
  if (!area || !panel) return;
  const covered = coveredEdges([panel]);
  // At the edges are readouts, the map's buttons and the navigation; a panel below covers the last two.
  const padding =
    covered.bottom > 0 ? { top: 72, right: 40, bottom: 40, left: 40 } : { top: 72, right: 88, bottom: 104, left: 40 };
  // The panel's share is added to the margin. If it covers 300 px at the bottom, the padding there
  // is 340 and the vertical sum 412: a map 800 px high allows 640 and moves, one of 500 px allows
  // 400 and stays where it is.
  for (const edge of ['top', 'bottom', 'left', 'right'] as const) padding[edge] += covered[edge];
  if (padding.top + padding.bottom > map.getContainer().clientHeight * 0.8) return; // a phone held sideways
  const corners: [number, number][] = [
    [area.minLat, area.minLon],
    [area.maxLat, area.maxLon],
  ];
  // Borrowed before the move, so that the view to give back is the one the user had. When the
  // function returns early, nothing is borrowed.
  state.view = borrowView();
  noteBorrower(state.view, panel);
  // The current zoom as the upper limit means that the map may shift or zoom out, but not zoom in
  // on a small box.
  map.fitBounds(corners, { padding, maxZoom: map.getZoom(), bearing: map.getBearing() }, passingMove);
}

function listenForEscape(): void {
  // An aborted controller can't be used again: a listener added with its signal would never be
  // attached. Each selection therefore gets a new one.
  state.selecting = new AbortController();
  const { signal } = state.selecting;
  document.addEventListener(
    'keydown',
    (event) => {
      // Escape is left to whatever has already handled it and to an open dialog. During a
      // download, or while one is starting, it does nothing, so a stray key press doesn't close
      // the panel that shows the progress.
      if (event.key === 'Escape' && !event.defaultPrevented && !isDialogOpen() && !isDownloadRunning()) {
        cancelAreaSelect();
      }
    },
    { signal },
  );
}

/** A running download goes on. */
export function cancelAreaSelect(place?: LatLng): void {
  endAreaSelect();
  state.view?.giveBack(place);
}

/**
 * Shared by both ways out, which differ only in whether the borrowed view is given back or kept.
 * Aborting twice does no harm.
 */
function endAreaSelect(): void {
  state.selecting.abort();
  removeAreaBox();
  closePanel('areaSelectPanel');
}

/** While it ran, the user has seen the map where it is. */
function endAfterDownload(): void {
  state.view?.keep();
  endAreaSelect();
}

export async function downloadOfflineMaps(): Promise<void> {
  closeLayersPanel();
  await startAreaSelect();
}

/** The new basemap can have other zoom levels, and may not be one that can be saved. */
export function restoreAreaSelection(): void {
  drawAreaSelection();
  onAreaSelectZoomChange();
}

// Download

export function onAreaSelectZoomChange(): void {
  // A change of basemap leads here even when no selection is open, hence the early return.
  const area = selectedArea();
  if (!area) return;
  const key = resolveSourceBaseKey();
  const isVector = isVectorKey(key);
  // The sliders are read against the top zoom of the present basemap, so a value of 18 left from a
  // raster basemap counts as 14 on a vector one.
  const estimate = estimateSize({ ...area, ...readZoomSliders(sliders, sourceTopZoom(key)) }, isVector);
  draw('areaEstimate', estimateContent(estimate, isVector, baseLayerName(key)));
  // Repeated on each call because the basemap, and with it the permission to save, may have
  // changed since the last one.
  showOfflineBlockNotice(areaScreen.notice, areaScreen.button);
}

export async function confirmAreaDownload(): Promise<void> {
  const area = selectedArea();
  if (!area || refuseSecondDownload()) return;
  // A null plan needs no message here, as planDownload has already told the user the reason.
  const plan = await planDownload({ ...area, ...readZoomSliders(sliders, sourceTopZoom()) });
  if (!plan) return;
  const { source, bytes, words } = plan;
  // These are the zooms the source can deliver, not the ones asked for. The question, the
  // archive's name and the overlays all use them, so they agree.
  const { layerName, minZ, maxZ } = source;
  const { list: overlays, notSaved } = listDownloadableOverlays();
  const names = overlays.map(({ name }) => name).join(', ');
  // Without overlays the names are an empty string, and so is this line; the question then adds no
  // line break for it.
  const overlayLine = names && translateText('+ overlays: {names}', { names });
  const question = translateText(
    'Download the selected area?\n\n{v} tiles (~{estMB} MB)\nLayer: {layerName}{v2}{ovlLine}\nZoom: {minZ}–{maxZ}\n\nDownloads in the background — you can keep using the map.',
    { ...words, ovlLine: [overlayLine, notSaved].map((line) => line && `\n${line}`).join('') },
  );
  const title = translateText('Download area');
  if (!(await qConfirm(question, { title, okLabel: translateText('Download') }))) return;
  // Asked only after the user has agreed, and before anything is queued.
  if (!(await checkStorageBeforeDownload(bytes, translateText('This area')))) return;
  // Checks once more for a running download, since one may have begun while the dialogs were open;
  // it then answers false and no overlays are fetched.
  const hasStarted = await startDownload({
    name: `${layerName} · area · z${minZ}–${maxZ}`,
    source,
    bounds: area,
    notSaved,
    startMessage: translateText('Downloading the selected area in the background…'),
    onDone: endAfterDownload,
  });
  // A true answer means that the job is queued, not finished, so the overlays can be fetched while
  // the archive is still being made.
  if (hasStarted && overlays.length > 0) await saveOverlays(area, minZ, maxZ, overlays, notSaved);
}

/** The map's images over the basemap go into the tile cache; they aren't part of the archive. */
async function saveOverlays(
  area: ArchiveBounds,
  minZoom: number,
  maxZoom: number,
  overlays: OverlayDownloadSource[],
  notSaved: string,
): Promise<void> {
  // The message stays for 12 seconds instead of 5 when it also has to name what could not be
  // saved.
  const tell = (text: string) =>
    showToast(joinLines(text, notSaved), { type: 'warn', duration: notSaved ? 12_000 : 5000 });
  try {
    const { total, saved, errors } = await saveOverlayTilesForArea(area, minZoom, maxZoom, overlays);
    // No overlay tiles in this area and zoom range: there is nothing to report.
    if (total === 0) return;
    if (errors > 0) {
      const params = { saved: formatNumber(saved), errors: formatNumber(errors) };
      tell(translateText('Overlays: {saved} tiles saved for offline ({errors} failed)', params));
      return;
    }
    tell(
      translatePlural(
        '✓ Overlay tiles saved for offline ({n} layer)',
        '✓ Overlay tiles saved for offline ({n} layers)',
        overlays.length,
      ),
    );
  } catch (error) {
    // Caught here, so that a failure of the overlays leaves the archive's download alone.
    recordError(error, 'overlay-download');
    const text = translateText('Overlay download failed: {error}', { error: errorText(error) });
    showToast(text, { type: 'error', duration: 6000 });
  }
}

hooks.restoreAreaSelection.connect(restoreAreaSelection);
// Other modules end the selection through this hook without importing this one, which matters for
// blocked-download.ts, since it is imported here.
endAreaSelection.connect(cancelAreaSelect);
