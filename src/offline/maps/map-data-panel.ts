/** The Map Data panel: every offline map on this device with all that can be done with it, and the keys of map providers. */

import {
  areArchivesReadable,
  loadOfflineArchives,
  offlineArchives,
  renameArchive,
  totalArchiveBytes,
} from '../../archives/archive-list';
import { type ArchiveRecord, storageOf, tileAreaOf } from '../../archives/archive-record';
import { isNativeArchiveStoreAvailable } from '../../archives/native-archive-store';
import { recordError } from '../../core/error-log';
import { errorText } from '../../core/error-text';
import { escHtml } from '../../core/escape-html';
import { exportsFolderSize } from '../../core/exports-folder';
import { formatBytes } from '../../core/format-bytes';
import { translateHtml, translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { renderMapKeyRows } from '../../map/keyed/key-rows';
import { makeBounds } from '../../map/lat-lng-bounds';
import { currentMap } from '../../map/map-view';
import { qPrompt } from '../../ui/dialogs';
import { draw, html, icon, nothing, repeat, translatedHtml } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { closePanel, isPanelOpen, openPanel } from '../../ui/sheets';
import { showToast } from '../../ui/toasts';
import { privateArchivesToMove } from '../downloads/move-archives';
import { tileCacheSize } from '../tiles/tile-budget';
import { archivePicture } from './archive-picture';
import { archiveText, unreadableArchives } from './archive-rows';
import { mapDataCheck } from './check-archive';
import { exportArchiveMBTiles, mapDataExportPmtiles } from './export-archive';
import './map-data-panel.css';
import { renderMoveToDeviceNotice } from './move-notice';
import { fileTypes } from './offline-settings';
import { removeOfflineArchive } from './remove-archive';
import { useOfflineArchive } from './use-archive';

const state = moduleState(() => ({
  /** The map whose further actions are in sight. */
  openId: null as string | null,
}));

/** With "keys", the keys of map providers are in sight. */
export async function openMapDataPanel(part?: string): Promise<void> {
  closePanel('settingsModal');
  openPanel('mapDataPanel');
  const keys = document.querySelector<HTMLDetailsElement>('#mapDataKeys');
  if (keys) keys.open = part === 'keys';
  await Promise.all([renderMapKeyRows(), loadOfflineArchives()]); // the second draws the panel
  if (part === 'keys') keys?.scrollIntoView();
}

export const closeMapDataPanel = (): void => closePanel('mapDataPanel');

const startAreaSelect = pageAction('startAreaSelect');

export function mapDataDownloadRegion(): void {
  closeMapDataPanel();
  void startAreaSelect();
}

export async function renderMapDataPanel(): Promise<void> {
  if (!isPanelOpen('mapDataPanel')) return;
  renderList();
  await renderUsage();
}

function renderList(): void {
  const isEmpty = areArchivesReadable() && offlineArchives().length === 0;
  document.getElementById('mapDataDownloadBtn')?.classList.toggle('primary', isEmpty);
  if (!areArchivesReadable()) draw('mapDataList', unreadableArchives());
  else if (isEmpty) draw('mapDataList', noArchives());
  else draw('mapDataList', html`${repeat(offlineArchives(), ({ id }) => id, archiveCard)}`);
}

// The usage line

const orNothing = (size: Promise<number>): Promise<number> => size.catch(() => 0);

async function renderUsage(): Promise<void> {
  const line = document.getElementById('mapDataUsage');
  if (!line) return;
  try {
    const [archiveBytes, exportBytes, tileBytes, movable] = await Promise.all([
      totalArchiveBytes(),
      orNothing(exportsFolderSize()),
      orNothing(tileCacheSize()),
      privateArchivesToMove().catch(() => ({ count: 0, bytes: 0 })),
    ]);
    const parts = [
      translatePlural('{n} offline map', '{n} offline maps', offlineArchives().length),
      formatBytes(archiveBytes),
    ];
    if (tileBytes > 0) parts.push(translateText('{size} tile cache', { size: formatBytes(tileBytes) }));
    if (exportBytes > 0) parts.push(translateText('{size} staged exports', { size: formatBytes(exportBytes) }));
    line.textContent = translateText('{list} on device', { list: parts.join(' · ') });
    line.title = translateText(
      'Clear All removes tile cache and staged exports; offline maps stay until you delete them in Map Data.',
    );
    renderMoveToDeviceNotice(movable);
  } catch {
    line.textContent = ''; // the list tells the failure
  }
}

// The list

const bold = (text: string): string => `<b>${escHtml(text)}</b>`;

const noArchives = () => html`
  <div class="ui-empty">
    <p><b>${translateText('No offline map data yet.')}</b></p>
    <br />
    <p>
      ${translatedHtml(
        translateHtml(
          'Choose {download} to draw a box on the map and save that area offline, or {import} a {pmtiles} / {mbtiles} file you already have.',
          {},
          { ...fileTypes, download: bold(translateText('Download region')), import: bold(translateText('Import')) },
        ),
      )}
    </p>
  </div>
`;

function archiveCard(record: ArchiveRecord) {
  const { id, bundled, kind } = record;
  const isOnMap = currentBaseKey() === `archive:${id}`;
  const isCapped = storageOf(record) !== 'native' && isNativeArchiveStoreAvailable();
  const facts = [bundled && translateText('bundled'), isCapped && translateText('in app storage')];
  const isOpen = state.openId === id;
  return html`
    <article class="ui-group mapdata-card" data-archive=${id}>
      <span class="mapdata-picture">
        ${kind === 'dem' ? icon('view_3d', 32) : html`${icon('map_layers', 32)}${archivePicture(record)}`}
      </span>
      ${archiveText(
        record,
        facts.filter((fact) => fact !== false),
      )}
      <div class="mapdata-main">
        ${kind === 'dem' ? terrainNote() : useButton(id, isOnMap)}
        <button
          type="button"
          class="ui-icon-btn"
          title=${translateText('More options')}
          aria-expanded=${isOpen}
          @click=${() => toggleActions(id)}
        >
          ${icon(isOpen ? 'chevron_up' : 'overflow')}
        </button>
      </div>
      <div class="mapdata-actions" ?hidden=${!isOpen}>${cardActions(record)}</div>
    </article>
  `;
}

const terrainNote = () => html`<span class="mapdata-note">${translateText('3D terrain uses it by itself.')}</span>`;

const useButton = (id: string, isOnMap: boolean) => html`
  <button type="button" class="ui-btn ${isOnMap ? '' : 'primary'}" @click=${() => mapDataUse(id)}>
    ${translateText('Use')}
  </button>
  ${isOnMap ? html`<span class="mapdata-shown">${icon('check', 16)} ${translateText('On the map')}</span>` : nothing}
`;

function cardActions(record: ArchiveRecord) {
  const button = (label: string, iconName: string, run: (id: string) => unknown, className = '') => html`
    <button type="button" class="mapdata-action ${className}" @click=${() => run(record.id)}>
      ${icon(iconName)}<span>${label}</span>
    </button>
  `;
  return html`
    ${hasBounds(record) ? button(translateText('Zoom to area'), 'zoom', mapDataZoom) : nothing}
    ${button(translateText('Rename'), 'edit', mapDataRename)}
    ${button(translateText('Check'), 'check', mapDataCheck)}
    ${button(translateText('Export .pmtiles'), 'export', mapDataExportPmtiles)}
    ${button(translateText('Export .mbtiles'), 'export', exportArchiveMBTiles)}
    ${button(translateText('Delete'), 'delete', mapDataDelete, 'mapdata-delete')}
  `;
}

function toggleActions(id: string): void {
  state.openId = state.openId === id ? null : id;
  renderList();
}

const hasBounds = ({ minLat, minLon, maxLat, maxLon }: ArchiveRecord): boolean =>
  [minLat, minLon, maxLat, maxLon].every(Number.isFinite);

// The actions of a row

const findRecord = (id: string) => offlineArchives().find((record) => record.id === id);

/** The map is in sight while it changes. */
export async function mapDataUse(id: string): Promise<void> {
  closeMapDataPanel();
  await useOfflineArchive(id);
}

export function mapDataZoom(id: string): void {
  const record = findRecord(id);
  if (!record) return;
  closeMapDataPanel();
  const { minLat, minLon, maxLat, maxLon } = tileAreaOf(record);
  const { maxZoom = 16 } = record;
  try {
    currentMap()?.fitBounds(makeBounds(minLat, minLon, maxLat, maxLon), { maxZoom });
  } catch {
    // The map stays where it is.
  }
}

export async function mapDataRename(id: string): Promise<void> {
  const { name = '' } = findRecord(id) ?? {};
  const answer = await qPrompt(translateText('Rename this offline map'), {
    title: translateText('Rename map'),
    defaultValue: name,
    okLabel: translateText('Rename'),
  });
  const newName = answer?.trim();
  if (!newName || newName === name) return;
  try {
    await renameArchive(id, newName);
    await loadOfflineArchives();
  } catch (error) {
    recordError(error, 'rename-archive');
    const message = translateText('Rename failed: {error}', { error: errorText(error) });
    showToast(message, { type: 'error', duration: 6000 });
  }
}

export const mapDataDelete = removeOfflineArchive;
