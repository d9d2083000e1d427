/** The dialog that saves the basemap of a preset region. */

import { formatBytes } from '../../core/format-bytes';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { baseLayerName } from '../../map/basemaps/basemap-table';
import { currentBaseKey, resolveSourceBaseKey } from '../../map/basemaps/layer-catalogue';
import { qConfirm } from '../../ui/dialogs';
import { draw } from '../../ui/markup';
import { closePanel, openPanelOver } from '../../ui/sheets';
import {
  planDownload,
  refuseSecondDownload,
  regionScreen,
  showOfflineBlockNotice,
  showRunningDownload,
  startDownload,
} from './download-control';
import { isVectorKey } from './download-source';
import { drawRegionList, findRegion, openRegionList, type Region, type RegionList } from './region-catalog';
import { estimateContent, estimateSize } from './size-estimate';
import { checkStorageBeforeDownload } from './storage-check';
import { readZoomSliders, setZoomSliders, type ZoomSliders } from './zoom-sliders';
import './areas.css';

/**
 * Ids of the two range inputs; every read or write of the zoom range in this dialog goes through
 * this pair.
 */
const sliders: ZoomSliders = { min: 'regionDlMinZ', max: 'regionDlMaxZ' };
const topZoom = 20;

/**
 * Null until a row is picked. Going back to the list keeps the last pick, and the next pick
 * replaces it.
 */
const state = moduleState(() => ({ selectedRegion: null as Region | null }));

export const regionSizeEstimate = (region: Region, minZoom: number, maxZoom: number, isVector: boolean): string =>
  formatBytes(estimateSize({ ...region, minZoom, maxZoom }, isVector).bytes);

const regionList: RegionList = {
  list: 'regionDownloadList',
  // Worked out while the list is drawn, for zooms 0 to 10, the range at which the sliders of the
  // detail view start.
  size: (region) => `z0–10 ~${regionSizeEstimate(region, 0, 10, isVectorKey(currentBaseKey()))}`,
  pick: showRegionDetail,
};

/**
 * The view is reset and the panel opened before the catalog is awaited, so a slow fetch shows in
 * an open dialog and a reopened one doesn't start at the last region's details.
 */
export async function openRegionDownload(): Promise<void> {
  showRegionList();
  const search = document.querySelector<HTMLInputElement>('#regionDownloadSearch');
  // The list is drawn without a query after loading, so text left from last time would not match
  // the rows.
  if (search) search.value = '';
  void showRunningDownload();
  openPanelOver('regionDownloadModal');
  await openRegionList(regionList, '[region download] catalog load failed');
}

export const closeRegionDownload = (): void => closePanel('regionDownloadModal');

const showView = (shown: 'list' | 'detail'): void => {
  document.getElementById('regionDownloadListView')?.toggleAttribute('hidden', shown !== 'list');
  document.getElementById('regionDownloadDetail')?.toggleAttribute('hidden', shown !== 'detail');
};

export const showRegionList = (): void => showView('list');

/**
 * Runs when a row is pressed. An id that the loaded catalog lacks changes nothing.
 */
function showRegionDetail(id: string): void {
  const region = findRegion(id);
  if (!region) return;
  state.selectedRegion = region;
  showView('detail');
  const setText = (element: string, text: string) => {
    const target = document.getElementById(element);
    if (target) target.textContent = text;
  };
  setText('regionDownloadName', region.name);
  setText('regionDownloadLayer', baseLayerName(resolveSourceBaseKey()));
  // Has to come before the estimate below, which reads its zooms back from these sliders; the
  // region must be stored by then too, or no estimate is drawn.
  setZoomSliders(sliders, { min: 0, max: 10, top: topZoom });
  void showRunningDownload();
  onRegionDownloadZoomChange();
}

/**
 * Redraws the estimate from the stored region and the sliders' present values, both when a region
 * opens and when a slider moves.
 */
export function onRegionDownloadZoomChange(): void {
  const region = state.selectedRegion;
  if (!region) return;
  const isVector = isVectorKey(resolveSourceBaseKey());
  const estimate = estimateSize({ ...region, ...readZoomSliders(sliders, topZoom) }, isVector);
  draw('regionDlEstimate', estimateContent(estimate, isVector));
  showOfflineBlockNotice(regionScreen.notice, regionScreen.button);
}

/**
 * Goes through plan, question, storage check and start in that order; a refusal at one step ends
 * it before anything is downloaded.
 */
export async function confirmRegionDownload(): Promise<void> {
  // Held in a constant because the selection can change during the waits below; question, bounds
  // and name then still belong to one region.
  const region = state.selectedRegion;
  if (!region || refuseSecondDownload()) return;
  // Takes the four edges out by name, so the region's id and name don't travel along in the
  // bounds.
  const { name, minLat, minLon, maxLat, maxLon } = region;
  const bounds = { minLat, minLon, maxLat, maxLon };
  const plan = await planDownload({ ...bounds, ...readZoomSliders(sliders, topZoom) });
  if (!plan) return;
  const { source, bytes, words } = plan;
  const question = translateText(
    'Download "{name}"?\n\n{v} tiles (~{estMB} MB)\nLayer: {layerName}{v2}\nZoom: {minZ}–{maxZ}\n\nDownloads in the background — you can close this and keep using the map.',
    { name, ...words },
  );
  const title = translateText('Download region');
  if (!(await qConfirm(question, { title, okLabel: translateText('Download') }))) return;
  if (!(await checkStorageBeforeDownload(bytes, `"${name}"`))) return;
  // The zooms in the name come from the plan's source instead of the sliders, so they tell what is
  // fetched.
  await startDownload({
    name: `${name} · z${source.minZ}–${source.maxZ}`,
    source,
    bounds,
    startMessage: translateText('Downloading "{name}" in the background…', { name }),
  });
}

/**
 * Empty text brings back the whole list, as every name contains the empty string.
 */
export const filterRegionDownload = (text: string): void => drawRegionList(regionList, text);
