/** Saves elevation tiles, so that the 3D terrain works without a network. */

import { loadOfflineArchives } from '../../archives/archive-list';
import type { ArchiveBounds, ArchiveRecord } from '../../archives/archive-record';
import { countTiles, latToTileY, lonToTileX } from '../../archives/tile-maths';
import { attempt, recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { formatBytes } from '../../core/format-bytes';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { parseUrl } from '../../core/older-browsers';
import { services } from '../../core/services';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { getViewBounds } from '../../map/map-view';
import { refreshTerrainSource } from '../../map/renderer/terrain-source';
import { reloadMapStyle } from '../../map/styles/style-reload';
import { qConfirm } from '../../ui/dialogs';
import { closePanel, openPanelOver } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import type { AreaDownloadProgress } from '../downloads/area-archive';
import { downloadDemArchive } from '../downloads/elevation-download';
import { dateLineNotice, splitAtDateLine } from './grid-area';
import { drawRegionList, findRegion, openRegionList, type Region, type RegionList } from './region-catalog';
import { checkStorageBeforeDownload } from './storage-check';
import './areas.css';

/**
 * The questions for the view and for a region spell out "0–10" in their translated text, so a
 * change here has to be made there too.
 */
const zooms = { minZoom: 0, maxZoom: 10 };
/**
 * An assumed mean size, from which each estimate before a download is worked out: 100 tiles come
 * to 2800 kB, shown as about 2.7 MB. What is reported after the save is the archive's real size
 * instead.
 */
const tileBytes = 28 * 1024;

/**
 * One lock for both ways in, the view and the regions. `showSaving` sets it and `saveTerrain`
 * checks it.
 */
const state = moduleState(() => ({ isSaving: false }));

/**
 * A relative address is resolved against the page, so the site is then the app's own host. An
 * address that can't be parsed gives an empty name.
 */
const terrainSite = (): string => parseUrl(services.elevationTiles, location.href)?.host ?? '';

const countBytes = (bounds: ArchiveBounds): number => countTiles({ ...bounds, ...zooms }) * tileBytes;

/**
 * The keys are the placeholders of both questions, so the view and a region quote their figures
 * alike.
 */
const figures = (bounds: ArchiveBounds) => ({
  v: formatNumber(countTiles({ ...bounds, ...zooms })),
  size: formatBytes(countBytes(bounds)),
  site: terrainSite(),
});

const askToSave = (question: string): Promise<boolean> =>
  qConfirm(question, { title: translateText('Save 3D terrain'), okLabel: translateText('Save terrain') });

// The view

export async function saveCurrentAreaTerrain(): Promise<void> {
  if (!isOnline()) {
    showToast(translateText('Connect to the internet before saving terrain'), { type: 'warn' });
    return;
  }
  const view = getViewBounds();
  if (!view) return;
  // A view across the date line comes back in two parts. The first part alone is counted and
  // saved; the second merely decides that the user is told so, before the download and after it.
  const [bounds, otherSide] = splitAtDateLine(view);
  const question = translateText(
    'Save {v} terrain tiles (~{size}) for offline 3D in this area?\nSource: Mapterhorn ({site})\nZoom range: 0–10',
    figures(bounds),
  );
  if (!(await askToSave(otherSide ? `${question}\n\n${dateLineNotice()}` : question))) return;
  await saveTerrain({
    bounds,
    label: translateText('This area'),
    tag: '[terrain]',
    downloading: (params) => translateText('Downloading terrain… {v} / {v2} ({pct}%)', params),
    saved: otherSide
      ? translateText('Terrain saved on this side of the date line.')
      : translateText('Terrain saved. 3D works offline in this area.'),
  });
}

// Preset regions

/** Like `countTiles`, but a region beyond the edge of the grid counts in full. */
function terrainRegionEstimate({ minLat, minLon, maxLat, maxLon }: Region): string {
  let tiles = 0;
  for (let z = zooms.minZoom; z <= zooms.maxZoom; z++) {
    // Both edge columns count, hence the 1: from 10° west to 10° east, zoom 1 has columns 0 and 1,
    // so 1 - 0 + 1 = 2.
    const columns = lonToTileX(maxLon, z) - lonToTileX(minLon, z) + 1;
    // Row numbers grow towards the south, so the southern edge has the higher one and is the one
    // subtracted from.
    const rows = latToTileY(minLat, z) - latToTileY(maxLat, z) + 1;
    // At least one tile for each zoom, so that edges in the wrong order can't make a count zero or
    // negative.
    tiles += Math.max(1, columns) * Math.max(1, rows);
  }
  return formatBytes(tiles * tileBytes);
}

/**
 * Opening the picker and filtering it both draw from this one object, so sizes and the action on a
 * pick stay the same in either case.
 */
const regionList: RegionList = {
  list: 'terrainRegionList',
  size: (region) => `~${terrainRegionEstimate(region)}`,
  pick: saveTerrainRegion,
};

export async function openTerrainRegionPicker(): Promise<void> {
  const search = document.querySelector<HTMLInputElement>('#terrainRegionSearch');
  // A filter typed on an earlier visit would otherwise still stand in the field.
  if (search) search.value = '';
  openPanelOver('terrainRegionModal');
  await openRegionList(regionList, '[terrain regions] load failed');
}

export const closeTerrainRegionPicker = (): void => closePanel('terrainRegionModal');

/**
 * An unknown id ends here with the picker still open. A known one closes it before the question,
 * so the user who declines is back at what lay beneath.
 */
async function saveTerrainRegion(id: string): Promise<void> {
  const region = findRegion(id);
  if (!region) return;
  closeTerrainRegionPicker();
  const { name, minLat, minLon, maxLat, maxLon } = region;
  // Just the four edges, not the region itself: `saveTerrain` spreads the bounds after the
  // archive's name, and the region's own `name` would replace "Terrain — …".
  const bounds = { minLat, minLon, maxLat, maxLon };
  const question = translateText(
    'Save terrain for "{name}"?\n\n{v} terrain tiles (~{size}) at zoom 0–10.\nSource: Mapterhorn ({site})',
    { name, ...figures(bounds) },
  );
  if (!(await askToSave(question))) return;
  await saveTerrain({
    name: `Terrain — ${name}`,
    bounds,
    label: `"${name}"`,
    tag: '[terrain region]',
    downloading: (params) => translateText('Downloading "{name}"… {v} / {v2} ({pct}%)', { name, ...params }),
    saved: translateText('Terrain saved for "{name}".', { name }),
  });
}

// Either

type TerrainSave = {
  /** Without one, the archive is named by the date. */
  name?: string;
  bounds: ArchiveBounds;
  /** What the user calls the area. */
  label: string;
  /** Marks a failure in the console. */
  tag: string;
  /**
   * `v` is the number of tiles done and `v2` the total, both already formatted for the locale;
   * `pct` is a whole number.
   */
  downloading(params: { v: string; v2: string; pct: number }): string;
  /**
   * Shown when the archive has no gaps; with a warning, `reportSaved` words the message itself.
   */
  saved: string;
};

async function saveTerrain({ name, bounds, label, tag, downloading, saved }: TerrainSave): Promise<void> {
  // No `await` stands between this check and `showSaving(true)`, so two calls can't both get past
  // it.
  if (state.isSaving) {
    showToast(translateText('A download is already in progress — wait for it to finish or stop it first'), {
      type: 'warn',
      duration: 6000,
    });
    return;
  }
  showSaving(true);
  try {
    // Leaving here still runs `finally`, which frees the lock and the button.
    if (!(await checkStorageBeforeDownload(countBytes(bounds), label))) return;
    const onProgress = (progress: AreaDownloadProgress) => {
      const { phase, done, total, bytes } = progress;
      if (phase === 'downloading') {
        // Rounded down, so 999 of 1000 shows 99% and 100% waits for the last tile. A total of 0
        // gives 0 instead of NaN.
        const pct = total > 0 ? Math.floor((done / total) * 100) : 0;
        showProgressLine(downloading({ v: formatNumber(done), v2: formatNumber(total), pct }));
      } else if (phase === 'writing' && done === total) {
        // Tiles are also written while others are being fetched.
        showProgressLine(translateText('Writing archive ({v})…', { v: formatBytes(bytes || 0) }));
      }
    };
    const record = await downloadDemArchive({ name, ...bounds, ...zooms, onProgress });
    // Reported before the map is reloaded, so the user needn't wait for that to learn the outcome.
    reportSaved(record, saved);
    await attempt('terrain-source', useSavedTerrain);
  } catch (error) {
    console.error(`${tag} save failed`, error);
    recordError(error, 'terrain-save');
    const text = translateText('Terrain save failed: {error}', { error: errorText(error) });
    showProgressLine(text);
    showToast(text, { type: 'error', duration: 6000 });
  } finally {
    showSaving(false);
  }
}

function reportSaved({ name, size, sourceMeta }: ArchiveRecord, saved: string): void {
  const v = formatBytes(size);
  // The usual message promises that 3D works offline, which gaps would belie, so a warning takes
  // its place.
  if (sourceMeta?.warning) {
    const text = translateText('⚠ Saved {size} with gaps — {warning}', {
      size: v,
      warning: String(sourceMeta.warning),
    });
    showProgressLine(text);
    showToast(text, { type: 'warn', duration: 8000 });
    return;
  }
  showProgressLine(translateText('✓ Terrain saved: {name} · {v}', { name, v }));
  showToast(saved, 5000);
}

/** The map takes its elevation from the new archive at once. */
async function useSavedTerrain(): Promise<void> {
  // Strictly one after another: the archive list is loaded before the terrain source is refreshed,
  // and the style comes last.
  await loadOfflineArchives();
  await refreshTerrainSource();
  await reloadMapStyle(currentBaseKey());
}

function showSaving(isSaving: boolean): void {
  // Set before the button is looked up, so the lock holds even where the page has no such button.
  state.isSaving = isSaving;
  const button = document.querySelector<HTMLButtonElement>('#saveTerrainBtn');
  if (!button) return;
  button.disabled = isSaving;
  button.textContent = isSaving ? translateText('Saving…') : translateText('Save Terrain');
}

function showProgressLine(text: string): void {
  const line = document.getElementById('saveAreaProgress');
  if (line) line.textContent = text;
}

export const filterTerrainRegions = (text: string): void => drawRegionList(regionList, text);
